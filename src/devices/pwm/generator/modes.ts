/** The work modes of both kinds of generator, in the order of their numbers, each with its panels. */
import { keepChinese, joinTexts, t, type TextKey } from '../../../shell/i18n';
import type { GeneratorKind } from '../kinds';
import { sharedFrequencyText, type ValueName } from './values';

export interface Panel {
  channel: 0 | 1;
  heading: () => string;
  /** Its keypads have the channel's name before their titles. */
  titlesIncludeChannel?: true;
  /** The title of the limit page, where the heading leads there. */
  limitsTitle?: () => string;
  values: readonly ValueName[];
  /** It ends in the channel's run button. */
  hasRunButton?: true;
}

export interface Mode {
  label: TextKey;
  /** From the top; the panels of one line stand side by side. */
  rows: readonly (readonly Panel[])[];
}

const channelPanels = (...values: ValueName[]): Panel[] =>
  ([0, 1] as const).map(channel => ({
    channel,
    heading: () => `CH${channel + 1}`,
    titlesIncludeChannel: true,
    limitsTitle: () => joinTexts(`CH${channel + 1}`, t('设置')),
    values,
    hasRunButton: true,
  }));

const sharedPanel: Panel = { channel: 0, heading: sharedFrequencyText, values: ['sharedFrequency', 'phaseShift'] };

const complementPanel: Panel = {
  channel: 0,
  heading: () => joinTexts(t('互补输出'), '(B\u00a0=\u00a0¬A)'),
  values: ['frequency', 'duty', 'deadTime', 'pulseCount'],
  hasRunButton: true,
};

const outputTitle = () => keepChinese('输出参数');
const outputPanels = (...values: ValueName[]): Panel[] => [
  { channel: 0, heading: outputTitle, limitsTitle: outputTitle, values },
];

export const modes: Record<GeneratorKind['name'], readonly Mode[]> = {
  dual: [
    { label: '独立', rows: [channelPanels('frequency', 'duty', 'pulseCount')] },
    { label: '同步', rows: [[sharedPanel], channelPanels('duty', 'phase', 'pulseCount')] },
    { label: '互补', rows: [[complementPanel]] },
  ],
  single: [
    { label: '普通', rows: [outputPanels('frequency', 'duty', 'pulseCount')] },
    { label: '精细', rows: [outputPanels('frequency', 'duty', 'pulseCount')] },
    { label: '脉冲', rows: [outputPanels('positivePulse', 'negativePulse', 'pulseCount')] },
  ],
};
