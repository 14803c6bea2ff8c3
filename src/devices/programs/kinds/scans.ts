/** A supply's scans: they step its voltage or its current, and hold the other. */
import { chinese, joined, t } from '../../../shell/i18n';
import { AiListType } from '../../kit/readings/counts';
import type { Measures } from '../Measures';
import { raw, whole } from '../numbers/rules';
import { power } from '../sides';
import type { Kind } from './kind';
import { action, aiList, aiStart, known, loopedCard, loopFields, namedAndLooped, number, rawText } from './pieces';
import { loopedSlots, type Program } from './program';

const voltage = {
  unit: 'V',
  scan: 'DIANYUANAI电压扫描',
  name: 'SC1000313',
  held: 'SC1000315',
  start: 'DIANYUANAI开始电压',
  end: 'DIANYUANAI结束电压',
  step: 'DIANYUANAI步进电压',
} as const;

const current = {
  unit: 'A',
  scan: 'DIANYUANAI电流扫描',
  name: 'SC1000314',
  held: 'SC1000316',
  start: 'DIANYUANAI开始电流',
  end: 'DIANYUANAI结束电流',
  step: 'DIANYUANAI步进电流',
} as const;

function quantitiesOf({ scanType }: Program, { currentDecimals }: Measures) {
  const [volts, amperes] = [
    { ...voltage, decimals: 2 },
    { ...current, decimals: currentDecimals },
  ];
  return scanType ? { scanned: amperes, other: volts } : { scanned: volts, other: amperes };
}

const looped = whole({ numeric: true, emptyStays: true });

export const scans: Kind = {
  side: power,
  type: AiListType.scans,
  methods: aiList('wVAScan'),
  editor: 'SheBeiCaoZuoIndexDianYuanCaoZuoScanEditScreen',
  slots: [...loopedSlots, 'scanType', 'startScan', 'endScan', 'scanStep', 'scanTime', 'scanValue'],
  switchCuts: ['loopCount', 'loopInterval'],
  fresh: () => ({
    customName: chinese('自定义名字'),
    loopCount: 2,
    loopInterval: 20,
    scanType: 0,
    startScan: 1,
    endScan: 1,
    scanStep: 1,
    scanTime: 1,
    scanValue: 1,
  }),
  list: { afterDelete: ['rAiTotal'], execute: aiStart(AiListType.scans, { leaves: true, asksStatus: true }) },

  card(program, measures) {
    const { startScan, endScan, scanStep, scanTime } = program;
    const { scanned } = quantitiesOf(program, measures);
    const shown = (value?: number) => rawText(value, scanned.decimals) + scanned.unit;
    const seconds = known(scanTime?.toString().padStart(4, '0'));
    const direction = t((startScan ?? 0) > (endScan ?? 0) ? 'DIANYUANAI减少' : 'DIANYUANAI增加');
    return {
      ...loopedCard(program, program.loopInterval, t('SC1000176'), [
        [action(t(scanned.scan))],
        [
          [t('WENDURIZHI开始'), shown(startScan)],
          [t('WENDURIZHI结束'), shown(endScan)],
        ],
      ]),
      foot: joined(t('SC100025'), ` ${seconds}s`, ',', t(scanned.name), `  ${direction} ${shown(scanStep)}`),
    };
  },

  fields(program, measures) {
    const { scanned, other } = quantitiesOf(program, measures);
    const stepped = { unit: scanned.unit, rule: raw(scanned.decimals) };
    return {
      ...loopFields(looped, looped),
      scanValue: { label: t(other.held), unit: other.unit, rule: raw(other.decimals) },
      startScan: { label: t(scanned.start), ...stepped },
      endScan: { label: t(scanned.end), ...stepped },
      scanStep: { label: t(scanned.step), ...stepped },
      scanTime: { label: t('SC1000325'), unit: 's', rule: raw(0) },
    };
  },

  form: () => [
    ...namedAndLooped,
    [
      {
        is: 'choice',
        slot: 'scanType',
        choices: [voltage.scan, current.scan],
        rounds: ['scanValue', 'startScan', 'endScan', 'scanStep'],
      },
      number('scanValue'),
      { is: 'pair', cells: [number('startScan'), number('endScan')] },
      { is: 'pair', cells: [number('scanStep'), number('scanTime')] },
    ],
  ],
};
