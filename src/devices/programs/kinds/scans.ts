/** Scans of a supply: either the voltage or the current changes step by step, while the other stays constant. */
import { keepChinese, joinTexts, t } from '../../../shell/i18n';
import { AiListType } from '../../kit/readings/entryCounts';
import type { ProgramUnits } from '../ProgramUnits';
import { createSupplyValueRule, createWholeNumberRule } from '../numbers/rules';
import { supplyFamily } from '../deviceFamily';
import type { ProgramKind } from './ProgramKind';
import {
  actionText,
  createAiListMethods,
  createExecuteOptions,
  textOrDashes,
  createLoopedCard,
  createLoopFields,
  nameAndLoopCards,
  createNumberCell,
  formatRawValue,
} from './programTexts';
import { loopedFieldNames, type Program } from './program';

const voltage = {
  unit: 'V',
  scanLabel: 'DIANYUANAI电压扫描',
  nameLabel: 'SC1000313',
  heldLabel: 'SC1000315',
  startLabel: 'DIANYUANAI开始电压',
  endLabel: 'DIANYUANAI结束电压',
  stepLabel: 'DIANYUANAI步进电压',
} as const;

const current = {
  unit: 'A',
  scanLabel: 'DIANYUANAI电流扫描',
  nameLabel: 'SC1000314',
  heldLabel: 'SC1000316',
  startLabel: 'DIANYUANAI开始电流',
  endLabel: 'DIANYUANAI结束电流',
  stepLabel: 'DIANYUANAI步进电流',
} as const;

/** Returns the quantity that changes during the scan, and the one that stays constant. */
function getScannedAndHeld({ scanType }: Program, { currentDecimals }: ProgramUnits) {
  const volts = { ...voltage, decimals: 2 };
  const amperes = { ...current, decimals: currentDecimals };
  return scanType ? { scanned: amperes, held: volts } : { scanned: volts, held: amperes };
}

const loopRule = createWholeNumberRule({ usesNumericKeyboard: true, allowsEmpty: true });

export const scans: ProgramKind = {
  family: supplyFamily,
  type: AiListType.scans,
  methods: createAiListMethods('wVAScan'),
  editorRoute: 'SheBeiCaoZuoIndexDianYuanCaoZuoScanEditScreen',
  fieldNames: [...loopedFieldNames, 'scanType', 'startScan', 'endScan', 'scanStep', 'scanTime', 'scanValue'],
  truncatedOnSwitch: ['loopCount', 'loopInterval'],
  createDefaultValues: () => ({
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
    executeOptions: createExecuteOptions(AiListType.scans, { closesList: true, queriesStatus: true }),
  },

  formatCard(program, units) {
    const { startScan, endScan, scanStep, scanTime } = program;
    const { scanned } = getScannedAndHeld(program, units);
    const formatScanned = (value?: number) => formatRawValue(value, scanned.decimals) + scanned.unit;
    const seconds = textOrDashes(scanTime?.toString().padStart(4, '0'));
    const direction = t((startScan ?? 0) > (endScan ?? 0) ? 'DIANYUANAI减少' : 'DIANYUANAI增加');
    return {
      ...createLoopedCard(program, program.loopInterval, t('SC1000176'), [
        [actionText(t(scanned.scanLabel))],
        [
          [t('WENDURIZHI开始'), formatScanned(startScan)],
          [t('WENDURIZHI结束'), formatScanned(endScan)],
        ],
      ]),
      footer: joinTexts(
        t('SC100025'),
        ` ${seconds}s`,
        ',',
        t(scanned.nameLabel),
        `  ${direction} ${formatScanned(scanStep)}`,
      ),
    };
  },

  getNumberFields(program, units) {
    const { scanned, held } = getScannedAndHeld(program, units);
    const stepped = { unit: scanned.unit, rule: createSupplyValueRule(scanned.decimals) };
    return {
      ...createLoopFields(loopRule, loopRule),
      scanValue: { label: t(held.heldLabel), unit: held.unit, rule: createSupplyValueRule(held.decimals) },
      startScan: { label: t(scanned.startLabel), ...stepped },
      endScan: { label: t(scanned.endLabel), ...stepped },
      scanStep: { label: t(scanned.stepLabel), ...stepped },
      scanTime: { label: t('SC1000325'), unit: 's', rule: createSupplyValueRule(0) },
    };
  },

  getFormCards: () => [
    ...nameAndLoopCards,
    [
      {
        type: 'choice',
        fieldName: 'scanType',
        choices: [voltage.scanLabel, current.scanLabel],
        roundedFields: ['scanValue', 'startScan', 'endScan', 'scanStep'],
      },
      createNumberCell('scanValue'),
      { type: 'pair', cells: [createNumberCell('startScan'), createNumberCell('endScan')] },
      { type: 'pair', cells: [createNumberCell('scanStep'), createNumberCell('scanTime')] },
    ],
  ],
};
