/** Interval work: between two times of day the device holds two preset values. */
import { globals } from '../../../shell/globals';
import { joinTexts, t } from '../../../shell/i18n';
import { roundDecimal, shiftDecimalPoint } from '../../kit/readings/decimals';
import { AiListType } from '../../kit/readings/counts';
import type { ProgramUnits } from '../ProgramUnits';
import { rawPreset, tenthsPreset } from '../numbers/rules';
import { power, thermostat } from '../deviceFamily';
import type { CardText, ProgramKind, LabelledText } from './ProgramKind';
import { aiListMethods, textOrDashes, numberLine, repeatText, startTimeLine, formatTimeOfDay } from './programTexts';
import type { Program } from './program';

const sharedByIntervals = {
  type: AiListType.intervals,
  methods: aiListMethods('wTRange'),
  slots: ['executionTime', 'stopTime', 'editFlag', 'voltage', 'current'],
  defaultValues: () => ({ stopTime: globals.startedAt, editFlag: 1, voltage: 1, current: 1 }),
  form: ({ editFlag }) => [
    [startTimeLine, { type: 'time', slot: 'stopTime', label: 'WENDURIZHI结束时间' }, { type: 'week' }],
    [
      { type: 'switch', slot: 'editFlag', label: 'DIANYUANAI预设值' },
      ...(editFlag === 1 ? [numberLine('voltage'), numberLine('current')] : []),
    ],
  ],
} satisfies Partial<ProgramKind>;

const card = (program: Program, title: string, presets: LabelledText[]): CardText => ({
  title,
  switchLabel: 'DIANJI使能',
  lines: [
    [repeatText(program)],
    [[t('WENDURIZHI开始时间'), formatTimeOfDay(program.executionTime)]],
    [[t('WENDURIZHI结束时间'), formatTimeOfDay(program.stopTime)]],
    ...(program.editFlag === 1 ? presets.map(preset => [preset]) : []),
  ],
});

export const powerIntervals: ProgramKind = {
  ...sharedByIntervals,
  family: power,
  editorRoute: 'SheBeiCaoZuoIndexDianYuanCaoZuoAreaEditScreen',
  list: { queryAfterDelete: ['rAiTotal'] },
  card: (program, { currentDecimals }) =>
    card(program, '', [
      [t('DIANYUANAI恒压值'), `${textOrDashes(shiftDecimalPoint(program.voltage, 2))}V`],
      [
        t('DIANYUANAI恒流值'),
        `${textOrDashes(currentDecimals && shiftDecimalPoint(program.current, currentDecimals))}A`,
      ],
    ]),
  numberFields: (_, { currentDecimals }) => ({
    voltage: { label: t('DIANYUANAI恒压值'), rule: rawPreset(2) },
    current: { label: t('DIANYUANAI恒流值'), rule: rawPreset(currentDecimals) },
  }),
};

const presetFields = (units: ProgramUnits) => ({
  voltage: {
    label: units.quantityLabel('INDEXWENDU01启动温度', 'DUOLU开始湿度'),
    unit: units.unitSymbol,
    rule: tenthsPreset,
  },
  current: {
    label: units.quantityLabel('WENDUAI结束温度', 'WENDUAI结束湿度'),
    unit: units.unitSymbol,
    rule: tenthsPreset,
  },
});

export const thermostatIntervals: ProgramKind = {
  ...sharedByIntervals,
  family: thermostat,
  editorRoute: 'SheBeiCaoZuoIndexWenDuCaoZuoAreaEditScreen',
  list: { queryAfterDelete: ['rAiTotal'], queryOnClose: ['rAiTotal', [1]] },
  card: (program, units) =>
    card(
      program,
      joinTexts(t('WENDUAI区间温控'), program.id),
      (['voltage', 'current'] as const).map(slot => [
        presetFields(units)[slot].label,
        textOrDashes(roundDecimal(program[slot], 1)) + units.unitSymbol,
      ]),
    ),
  numberFields: (_, units) => presetFields(units),
};
