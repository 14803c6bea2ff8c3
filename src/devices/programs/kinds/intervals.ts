/** Intervals: between two times of day, the device uses two preset values. */
import { joinTexts, t } from '../../../shell/i18n';
import { roundDecimal, shiftDecimalPoint } from '../../kit/readings/decimals';
import { AiListType } from '../../kit/readings/entryCounts';
import type { ProgramUnits } from '../ProgramUnits';
import { createSupplyPresetRule, regulatorPresetRule } from '../numbers/rules';
import { supplyFamily, regulatorFamily } from '../deviceFamily';
import type { CardText, ProgramKind, LabelledText } from './ProgramKind';
import {
  createAiListMethods,
  textOrDashes,
  createNumberCell,
  repeatText,
  startTimeLine,
  formatTimeOfDay,
} from './programTexts';
import type { Program } from './program';

const sharedByIntervals = {
  type: AiListType.intervals,
  methods: createAiListMethods('wTRange'),
  fieldNames: ['executionTime', 'stopTime', 'editFlag', 'voltage', 'current'],
  createDefaultValues() {
    // Without seconds, like the times that the user selects, so that the editor can recognise equal times.
    const presentMinute = new Date().setSeconds(0, 0) / 1000;
    return { executionTime: presentMinute, stopTime: presentMinute, editFlag: 1, voltage: 1, current: 1 };
  },
  getFormCards: ({ editFlag }) => [
    [startTimeLine, { type: 'time', fieldName: 'stopTime', label: 'WENDURIZHI结束时间' }, { type: 'week' }],
    [
      { type: 'switch', fieldName: 'editFlag', label: 'DIANYUANAI预设值' },
      ...(editFlag === 1 ? [createNumberCell('voltage'), createNumberCell('current')] : []),
    ],
  ],
} satisfies Partial<ProgramKind>;

const formatIntervalCard = (program: Program, title: string, presets: LabelledText[]): CardText => ({
  title,
  switchLabel: 'DIANJI使能',
  lines: [
    [repeatText(program)],
    [[t('WENDURIZHI开始时间'), formatTimeOfDay(program.executionTime)]],
    [[t('WENDURIZHI结束时间'), formatTimeOfDay(program.stopTime)]],
    ...(program.editFlag === 1 ? presets.map(preset => [preset]) : []),
  ],
});

export const supplyIntervals: ProgramKind = {
  ...sharedByIntervals,
  family: supplyFamily,
  editorRoute: 'SheBeiCaoZuoIndexDianYuanCaoZuoAreaEditScreen',
  list: { queryAfterDelete: ['rAiTotal'] },
  formatCard(program, { currentDecimals }) {
    const volts = shiftDecimalPoint(program.voltage, 2);
    const amperes = currentDecimals && shiftDecimalPoint(program.current, currentDecimals);
    return formatIntervalCard(program, '', [
      [t('DIANYUANAI恒压值'), `${textOrDashes(volts)}V`],
      [t('DIANYUANAI恒流值'), `${textOrDashes(amperes)}A`],
    ]);
  },
  getNumberFields: (_, { currentDecimals }) => ({
    voltage: { label: t('DIANYUANAI恒压值'), rule: createSupplyPresetRule(2) },
    current: { label: t('DIANYUANAI恒流值'), rule: createSupplyPresetRule(currentDecimals) },
  }),
};

/** In an interval of a regulator, `voltage` and `current` are the values at which the output starts and stops. */
const getPresetFields = (units: ProgramUnits) => ({
  voltage: {
    label: units.pickLabelByUnit('INDEXWENDU01启动温度', 'DUOLU开始湿度'),
    unit: units.unitSymbol,
    rule: regulatorPresetRule,
  },
  current: {
    label: units.pickLabelByUnit('WENDUAI结束温度', 'WENDUAI结束湿度'),
    unit: units.unitSymbol,
    rule: regulatorPresetRule,
  },
});

export const regulatorIntervals: ProgramKind = {
  ...sharedByIntervals,
  family: regulatorFamily,
  editorRoute: 'SheBeiCaoZuoIndexWenDuCaoZuoAreaEditScreen',
  list: { queryAfterDelete: ['rAiTotal'], queryOnClose: ['rAiTotal', [1]] },
  formatCard(program, units) {
    const fields = getPresetFields(units);
    const formatPreset = (fieldName: 'voltage' | 'current'): LabelledText => [
      fields[fieldName].label,
      textOrDashes(roundDecimal(program[fieldName], 1)) + units.unitSymbol,
    ];
    const title = joinTexts(t('WENDUAI区间温控'), program.id);
    return formatIntervalCard(program, title, [formatPreset('voltage'), formatPreset('current')]);
  },
  getNumberFields: (_, units) => getPresetFields(units),
};
