/** The work modes of both kinds of generator, in the order of their numbers, each with its panels. */
import { chinese, joined, t, type TextKey } from '../../../shell/i18n';
import type { Kind } from '../kinds';
import { sharedFrequencyText, type ValueName } from './values';

export interface Panel {
  channel: 0 | 1;
  heading: () => string;
  /** Its keypads have the channel's name before their titles. */
  named?: true;
  /** The title of the limit page, where the heading leads there. */
  limitsTitle?: () => string;
  values: readonly ValueName[];
  /** It ends in the channel's run button. */
  runs?: true;
}

export interface Mode {
  label: TextKey;
  /** From the top; the panels of one line stand side by side. */
  lines: readonly (readonly Panel[])[];
}

const bothChannels = (...values: ValueName[]): Panel[] =>
  ([0, 1] as const).map(channel => ({
    channel,
    heading: () => `CH${channel + 1}`,
    named: true,
    limitsTitle: () => joined(`CH${channel + 1}`, t('设置')),
    values,
    runs: true,
  }));

const shared: Panel = { channel: 0, heading: sharedFrequencyText, values: ['sharedFrequency', 'phaseShift'] };

const complement: Panel = {
  channel: 0,
  heading: () => joined(t('互补输出'), '(B\u00a0=\u00a0¬A)'),
  values: ['frequency', 'duty', 'deadTime', 'pulseCount'],
  runs: true,
};

const outputTitle = () => chinese('输出参数');
const output = (...values: ValueName[]): Panel[] => [
  { channel: 0, heading: outputTitle, limitsTitle: outputTitle, values },
];

export const modes: Record<Kind['name'], readonly Mode[]> = {
  dual: [
    { label: '独立', lines: [bothChannels('frequency', 'duty', 'pulseCount')] },
    { label: '同步', lines: [[shared], bothChannels('duty', 'phase', 'pulseCount')] },
    { label: '互补', lines: [[complement]] },
  ],
  single: [
    { label: '普通', lines: [output('frequency', 'duty', 'pulseCount')] },
    { label: '精细', lines: [output('frequency', 'duty', 'pulseCount')] },
    { label: '脉冲', lines: [output('positivePulse', 'negativePulse', 'pulseCount')] },
  ],
};
