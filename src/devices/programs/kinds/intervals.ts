/** Interval work: between two times of day the device holds two preset values. */
import { globals } from '../../../shell/globals';
import { joined, t } from '../../../shell/i18n';
import { rounded, shifted } from '../../kit/readings/decimals';
import { AiListType } from '../../kit/readings/counts';
import type { Measures } from '../Measures';
import { rawPreset, tenthsPreset } from '../numbers/rules';
import { power, thermostat } from '../sides';
import type { CardText, Kind, Phrase } from './kind';
import { aiList, known, number, repeats, startTime, timeOfDay } from './pieces';
import type { Program } from './program';

const interval = {
  type: AiListType.intervals,
  methods: aiList('wTRange'),
  slots: ['executionTime', 'stopTime', 'editFlag', 'voltage', 'current'],
  fresh: () => ({ stopTime: globals.startedAt, editFlag: 1, voltage: 1, current: 1 }),
  form: ({ editFlag }) => [
    [startTime, { is: 'time', slot: 'stopTime', label: 'WENDURIZHI结束时间' }, { is: 'week' }],
    [
      { is: 'switch', slot: 'editFlag', label: 'DIANYUANAI预设值' },
      ...(editFlag === 1 ? [number('voltage'), number('current')] : []),
    ],
  ],
} satisfies Partial<Kind>;

const card = (program: Program, title: string, presets: Phrase[]): CardText => ({
  title,
  switchLabel: 'DIANJI使能',
  lines: [
    [repeats(program)],
    [[t('WENDURIZHI开始时间'), timeOfDay(program.executionTime)]],
    [[t('WENDURIZHI结束时间'), timeOfDay(program.stopTime)]],
    ...(program.editFlag === 1 ? presets.map(preset => [preset]) : []),
  ],
});

export const powerIntervals: Kind = {
  ...interval,
  side: power,
  editor: 'SheBeiCaoZuoIndexDianYuanCaoZuoAreaEditScreen',
  list: { afterDelete: ['rAiTotal'] },
  card: (program, { currentDecimals }) =>
    card(program, '', [
      [t('DIANYUANAI恒压值'), `${known(shifted(program.voltage, 2))}V`],
      [t('DIANYUANAI恒流值'), `${known(currentDecimals && shifted(program.current, currentDecimals))}A`],
    ]),
  fields: (_, { currentDecimals }) => ({
    voltage: { label: t('DIANYUANAI恒压值'), rule: rawPreset(2) },
    current: { label: t('DIANYUANAI恒流值'), rule: rawPreset(currentDecimals) },
  }),
};

const presetFields = (measures: Measures) => ({
  voltage: { label: measures.label('INDEXWENDU01启动温度', 'DUOLU开始湿度'), unit: measures.mark, rule: tenthsPreset },
  current: { label: measures.label('WENDUAI结束温度', 'WENDUAI结束湿度'), unit: measures.mark, rule: tenthsPreset },
});

export const thermostatIntervals: Kind = {
  ...interval,
  side: thermostat,
  editor: 'SheBeiCaoZuoIndexWenDuCaoZuoAreaEditScreen',
  list: { afterDelete: ['rAiTotal'], onClosing: ['rAiTotal', [1]] },
  card: (program, measures) =>
    card(
      program,
      joined(t('WENDUAI区间温控'), program.id),
      (['voltage', 'current'] as const).map(slot => [
        presetFields(measures)[slot].label,
        known(rounded(program[slot], 1)) + measures.mark,
      ]),
    ),
  fields: (_, measures) => presetFields(measures),
};
