/** A supply's scans: they step its voltage or its current, and hold the other. */
import { keepChinese, joinTexts, t } from '../../../shell/i18n';
import { AiListType } from '../../kit/readings/counts';
import type { ProgramUnits } from '../ProgramUnits';
import { raw, wholeNumber } from '../numbers/rules';
import { power } from '../deviceFamily';
import type { ProgramKind } from './ProgramKind';
import {
  actionText,
  aiListMethods,
  aiStartOptions,
  textOrDashes,
  loopedCardText,
  loopFields,
  nameAndLoopCards,
  numberLine,
  formatRaw,
} from './programTexts';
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

function quantitiesOf({ scanType }: Program, { currentDecimals }: ProgramUnits) {
  const [volts, amperes] = [
    { ...voltage, decimals: 2 },
    { ...current, decimals: currentDecimals },
  ];
  return scanType ? { scanned: amperes, other: volts } : { scanned: volts, other: amperes };
}

const loopRule = wholeNumber({ numeric: true, allowsEmpty: true });

export const scans: ProgramKind = {
  family: power,
  type: AiListType.scans,
  methods: aiListMethods('wVAScan'),
  editorRoute: 'SheBeiCaoZuoIndexDianYuanCaoZuoScanEditScreen',
  slots: [...loopedSlots, 'scanType', 'startScan', 'endScan', 'scanStep', 'scanTime', 'scanValue'],
  truncatedOnSwitch: ['loopCount', 'loopInterval'],
  defaultValues: () => ({
    customName: keepChinese('自定义名字'),
    loopCount: 2,
    loopInterval: 20,
    scanType: 0,
    startScan: 1,
    endScan: 1,
    scanStep: 1,
    scanTime: 1,
    scanValue: 1,
  }),
  list: {
    queryAfterDelete: ['rAiTotal'],
    execute: aiStartOptions(AiListType.scans, { closesList: true, queriesStatus: true }),
  },

  card(program, units) {
    const { startScan, endScan, scanStep, scanTime } = program;
    const { scanned } = quantitiesOf(program, units);
    const formatScanned = (value?: number) => formatRaw(value, scanned.decimals) + scanned.unit;
    const seconds = textOrDashes(scanTime?.toString().padStart(4, '0'));
    const direction = t((startScan ?? 0) > (endScan ?? 0) ? 'DIANYUANAI减少' : 'DIANYUANAI增加');
    return {
      ...loopedCardText(program, program.loopInterval, t('SC1000176'), [
        [actionText(t(scanned.scan))],
        [
          [t('WENDURIZHI开始'), formatScanned(startScan)],
          [t('WENDURIZHI结束'), formatScanned(endScan)],
        ],
      ]),
      footer: joinTexts(
        t('SC100025'),
        ` ${seconds}s`,
        ',',
        t(scanned.name),
        `  ${direction} ${formatScanned(scanStep)}`,
      ),
    };
  },

  numberFields(program, units) {
    const { scanned, other } = quantitiesOf(program, units);
    const stepped = { unit: scanned.unit, rule: raw(scanned.decimals) };
    return {
      ...loopFields(loopRule, loopRule),
      scanValue: { label: t(other.held), unit: other.unit, rule: raw(other.decimals) },
      startScan: { label: t(scanned.start), ...stepped },
      endScan: { label: t(scanned.end), ...stepped },
      scanStep: { label: t(scanned.step), ...stepped },
      scanTime: { label: t('SC1000325'), unit: 's', rule: raw(0) },
    };
  },

  form: () => [
    ...nameAndLoopCards,
    [
      {
        type: 'choice',
        slot: 'scanType',
        choices: [voltage.scan, current.scan],
        roundedSlots: ['scanValue', 'startScan', 'endScan', 'scanStep'],
      },
      numberLine('scanValue'),
      { type: 'pair', cells: [numberLine('startScan'), numberLine('endScan')] },
      { type: 'pair', cells: [numberLine('scanStep'), numberLine('scanTime')] },
    ],
  ],
};
