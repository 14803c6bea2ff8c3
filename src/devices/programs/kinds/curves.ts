/** A regulator's curves: its set value moves by steps, through up to five segments. */
import { t } from '../../../shell/i18n';
import { roundDecimal } from '../../kit/readings/decimals';
import { AiListType } from '../../kit/readings/counts';
import type { ProgramUnits } from '../ProgramUnits';
import { hysteresis, toMinutes, intervalInMinutes, tenths, warningValue, wholeNumber } from '../numbers/rules';
import { thermostat } from '../deviceFamily';
import type { ProgramKind, LabelledText } from './ProgramKind';
import {
  actionText,
  aiListMethods,
  aiStartOptions,
  textOrDashes,
  loopedCardText,
  loopFields,
  nameAndLoopCards,
  numberLine,
} from './programTexts';
import { loopedSlots } from './program';

const modes = ['SHEBEICAOZUO加热模式', 'SHEBEICAOZUO制冷模式'] as const;

const valueFields = (units: ProgramUnits) => ({
  startScan: { label: units.quantityLabel('DUOLU设定温度', 'DUOLU设定湿度'), unit: units.unitSymbol, rule: tenths },
  endScan: { label: units.quantityLabel('DUOLU回差温度', 'DUOLU回差湿度'), unit: units.unitSymbol, rule: hysteresis },
  warningVal: { label: t('WENDUAI预警值'), unit: units.unitSymbol, rule: warningValue },
});

export const curves: ProgramKind = {
  family: thermostat,
  type: AiListType.scans,
  methods: aiListMethods('wCurveScan'),
  editorRoute: 'SheBeiCaoZuoIndexWenDuCaoZuoScanEditScreen',
  slots: [...loopedSlots, 'scanType', 'startScan', 'endScan', 'warningVal', 'warningSwitch', 'curveList'],
  truncatedOnSwitch: ['loopCount', 'loopInterval'],
  defaultValues: id => ({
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
    execute: aiStartOptions(AiListType.scans, { queriesStatus: true, requiresPowerOn: true }),
    showsSortToast: true,
    queryOnClose: ['rAiTotal', [1]],
    headerHasUnit: true,
    requiresValidRows: true,
    showsTimeout: true,
  },

  card(program, units) {
    const fields = valueFields(units);
    const value = (slot: keyof typeof fields): LabelledText => [
      fields[slot].label,
      textOrDashes(roundDecimal(program[slot], 1)) + units.unitSymbol,
    ];
    return loopedCardText(program, toMinutes(program.loopInterval ?? NaN), t('SC100051'), [
      [actionText(t(modes[program.scanType ? 1 : 0]))],
      [value('startScan'), value('endScan')],
      ...(program.warningSwitch === 1 ? [[value('warningVal')]] : []),
    ]);
  },

  numberFields: (_, units) => ({
    ...loopFields(wholeNumber({ allowsEmpty: true }), intervalInMinutes),
    ...valueFields(units),
  }),

  form: () => [
    ...nameAndLoopCards,
    [
      { type: 'choice', slot: 'scanType', choices: modes, roundedSlots: ['startScan', 'endScan', 'warningVal'] },
      { type: 'pair', cells: [numberLine('startScan'), numberLine('endScan')] },
      {
        type: 'pair',
        cells: [numberLine('warningVal'), { type: 'switch', slot: 'warningSwitch', label: 'WENDUAI预警开关' }],
      },
    ],
    [{ type: 'segments' }],
  ],
};
