/** A regulator's curves: its set value moves by steps, through up to five segments. */
import { t } from '../../../shell/i18n';
import { rounded } from '../../kit/readings/decimals';
import { AiListType } from '../../kit/readings/counts';
import type { Measures } from '../Measures';
import { hysteresis, minutesOf, pauseInMinutes, tenths, warningValue, whole } from '../numbers/rules';
import { thermostat } from '../sides';
import type { Kind, Phrase } from './kind';
import { action, aiList, aiStart, known, loopedCard, loopFields, namedAndLooped, number } from './pieces';
import { loopedSlots } from './program';

const modes = ['SHEBEICAOZUO加热模式', 'SHEBEICAOZUO制冷模式'] as const;

const valueFields = (measures: Measures) => ({
  startScan: { label: measures.label('DUOLU设定温度', 'DUOLU设定湿度'), unit: measures.mark, rule: tenths },
  endScan: { label: measures.label('DUOLU回差温度', 'DUOLU回差湿度'), unit: measures.mark, rule: hysteresis },
  warningVal: { label: t('WENDUAI预警值'), unit: measures.mark, rule: warningValue },
});

export const curves: Kind = {
  side: thermostat,
  type: AiListType.scans,
  methods: aiList('wCurveScan'),
  editor: 'SheBeiCaoZuoIndexWenDuCaoZuoScanEditScreen',
  slots: [...loopedSlots, 'scanType', 'startScan', 'endScan', 'warningVal', 'warningSwitch', 'curveList'],
  switchCuts: ['loopCount', 'loopInterval'],
  fresh: id => ({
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
    afterDelete: ['rAiTotal', [1]],
    execute: aiStart(AiListType.scans, { asksStatus: true, notWhileOff: true }),
    sortToast: true,
    onClosing: ['rAiTotal', [1]],
    followsUnit: true,
    allOrNothing: true,
    timesOut: true,
  },

  card(program, measures) {
    const fields = valueFields(measures);
    const value = (slot: keyof typeof fields): Phrase => [
      fields[slot].label,
      known(rounded(program[slot], 1)) + measures.mark,
    ];
    return loopedCard(program, minutesOf(program.loopInterval ?? NaN), t('SC100051'), [
      [action(t(modes[program.scanType ? 1 : 0]))],
      [value('startScan'), value('endScan')],
      ...(program.warningSwitch === 1 ? [[value('warningVal')]] : []),
    ]);
  },

  fields: (_, measures) => ({ ...loopFields(whole({ emptyStays: true }), pauseInMinutes), ...valueFields(measures) }),

  form: () => [
    ...namedAndLooped,
    [
      { is: 'choice', slot: 'scanType', choices: modes, rounds: ['startScan', 'endScan', 'warningVal'] },
      { is: 'pair', cells: [number('startScan'), number('endScan')] },
      { is: 'pair', cells: [number('warningVal'), { is: 'switch', slot: 'warningSwitch', label: 'WENDUAI预警开关' }] },
    ],
    [{ is: 'segments' }],
  ],
};
