/** Curves of a regulator: the set point changes step by step, in up to five segments. */
import { t } from '../../../shell/i18n';
import { roundDecimal } from '../../kit/readings/decimals';
import { AiListType } from '../../kit/readings/entryCounts';
import type { ProgramUnits } from '../ProgramUnits';
import {
  hysteresisRule,
  formatSecondsAsMinutes,
  loopIntervalRule,
  regulatorValueRule,
  warningValueRule,
  createWholeNumberRule,
} from '../numbers/rules';
import { regulatorFamily } from '../deviceFamily';
import type { ProgramKind, LabelledText } from './ProgramKind';
import {
  actionText,
  createAiListMethods,
  createExecuteOptions,
  textOrDashes,
  createLoopedCard,
  createLoopFields,
  nameAndLoopCards,
  createNumberCell,
} from './programTexts';
import { loopedFieldNames } from './program';

const modes = ['SHEBEICAOZUO加热模式', 'SHEBEICAOZUO制冷模式'] as const;

/** In a curve, `startScan` is the set point and `endScan` the hysteresis. */
const getValueFields = (units: ProgramUnits) => ({
  startScan: {
    label: units.pickLabelByUnit('DUOLU设定温度', 'DUOLU设定湿度'),
    unit: units.unitSymbol,
    rule: regulatorValueRule,
  },
  endScan: {
    label: units.pickLabelByUnit('DUOLU回差温度', 'DUOLU回差湿度'),
    unit: units.unitSymbol,
    rule: hysteresisRule,
  },
  warningVal: { label: t('WENDUAI预警值'), unit: units.unitSymbol, rule: warningValueRule },
});

export const curves: ProgramKind = {
  family: regulatorFamily,
  type: AiListType.scans,
  methods: createAiListMethods('wCurveScan'),
  editorRoute: 'SheBeiCaoZuoIndexWenDuCaoZuoScanEditScreen',
  fieldNames: [...loopedFieldNames, 'scanType', 'startScan', 'endScan', 'warningVal', 'warningSwitch', 'curveList'],
  truncatedOnSwitch: ['loopCount', 'loopInterval'],
  createDefaultValues: id => ({
    customName: `${t('WENDUAI曲线温控')}${id}`,
    loopCount: 2,
    loopInterval: 60,
    scanType: 0,
    startScan: 10,
    endScan: 10,
    warningVal: 10,
    warningSwitch: 1,
    curveList: [],
  }),
  list: {
    queryAfterDelete: ['rAiTotal', [1]],
    executeOptions: createExecuteOptions(AiListType.scans, { queriesStatus: true, requiresPowerOn: true }),
    showsSortToast: true,
    queryOnClose: ['rAiTotal', [1]],
    headerHasUnit: true,
    requiresValidRows: true,
    showsTimeout: true,
  },

  formatCard(program, units) {
    const fields = getValueFields(units);
    const formatValue = (fieldName: keyof typeof fields): LabelledText => [
      fields[fieldName].label,
      textOrDashes(roundDecimal(program[fieldName], 1)) + units.unitSymbol,
    ];
    return createLoopedCard(program, formatSecondsAsMinutes(program.loopInterval ?? NaN), t('SC100051'), [
      [actionText(t(modes[program.scanType ? 1 : 0]))],
      [formatValue('startScan'), formatValue('endScan')],
      ...(program.warningSwitch === 1 ? [[formatValue('warningVal')]] : []),
    ]);
  },

  getNumberFields: (_, units) => ({
    ...createLoopFields(createWholeNumberRule({ allowsEmpty: true }), loopIntervalRule),
    ...getValueFields(units),
  }),

  getFormCards: () => [
    ...nameAndLoopCards,
    [
      { type: 'choice', fieldName: 'scanType', choices: modes, roundedFields: ['startScan', 'endScan', 'warningVal'] },
      { type: 'pair', cells: [createNumberCell('startScan'), createNumberCell('endScan')] },
      {
        type: 'pair',
        cells: [
          createNumberCell('warningVal'),
          { type: 'switch', fieldName: 'warningSwitch', label: 'WENDUAI预警开关' },
        ],
      },
    ],
    [{ type: 'segments' }],
  ],
};
