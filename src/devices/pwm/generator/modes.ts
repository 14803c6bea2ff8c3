/** The work modes of a generator and their panels. A mode's position is its number in reports and commands. */
import { keepChinese, joinTexts, t, type TextKey } from '../../../shell/i18n';
import type { GeneratorKind } from '../generatorKinds';
import { sharedFrequencyLabel, type ValueName } from './valueRows';

export interface Panel {
  channel: 0 | 1;
  heading: () => string;
  /** Puts the channel's name before the titles of the keypads. */
  titlesIncludeChannel?: true;
  /** The title of the screen with the channel's limits. Without it, the panel has no button that opens this screen. */
  limitsTitle?: () => string;
  values: readonly ValueName[];
  /** Shows the button that switches the channel on and off. */
  hasRunButton?: true;
}

export interface Mode {
  label: TextKey;
  /** The rows of panels, from top to bottom. The panels of a row are next to each other. */
  rows: readonly (readonly Panel[])[];
}

const createChannelPanels = (...values: ValueName[]): Panel[] =>
  ([0, 1] as const).map(channel => ({
    channel,
    heading: () => `CH${channel + 1}`,
    titlesIncludeChannel: true,
    limitsTitle: () => joinTexts(`CH${channel + 1}`, t('设置')),
    values,
    hasRunButton: true,
  }));

const sharedPanel: Panel = { channel: 0, heading: sharedFrequencyLabel, values: ['sharedFrequency', 'phaseShift'] };

const complementPanel: Panel = {
  channel: 0,
  heading: () => joinTexts(t('互补输出'), '(B\u00a0=\u00a0¬A)'),
  values: ['frequency', 'duty', 'deadTime', 'pulseCount'],
  hasRunButton: true,
};

const outputTitle = () => keepChinese('输出参数');
const createOutputPanels = (...values: ValueName[]): Panel[] => [
  { channel: 0, heading: outputTitle, limitsTitle: outputTitle, values },
];

export const modes: Record<GeneratorKind['name'], readonly Mode[]> = {
  // Independent, synchronous and complementary channels.
  dual: [
    { label: '独立', rows: [createChannelPanels('frequency', 'duty', 'pulseCount')] },
    { label: '同步', rows: [[sharedPanel], createChannelPanels('duty', 'phase', 'pulseCount')] },
    { label: '互补', rows: [[complementPanel]] },
  ],
  // Normal, fine and pulse mode.
  single: [
    { label: '普通', rows: [createOutputPanels('frequency', 'duty', 'pulseCount')] },
    { label: '精细', rows: [createOutputPanels('frequency', 'duty', 'pulseCount')] },
    { label: '脉冲', rows: [createOutputPanels('positivePulse', 'negativePulse', 'pulseCount')] },
  ],
};
