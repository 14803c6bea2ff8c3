/**
 * The ranges and labels of liquid level controllers. These work like thermostats, but measure in percent, without
 * decimals. The ranges for °C always apply, whatever unit the device reports.
 */
import { keepChinese } from '../../../shell/i18n';
import { type ModelRules, defaultRules } from './models';

const title = { fixed: keepChinese('液位') };

export const levelRules: Partial<ModelRules> = {
  unitSign: '%',
  decimals: 0,
  temperatureRange: { C: defaultRules.temperatureRange.C, F: defaultRules.temperatureRange.C },
  hysteresisRange: { C: defaultRules.hysteresisRange.C, F: defaultRules.hysteresisRange.C },
  maxOffset: { C: 10, F: 10 },
  alarmTitles: { high: { fixed: keepChinese('上限') }, low: { fixed: keepChinese('下限') } },
  panelTitles: { A: title, M: title },
  readingTitle: { fixed: keepChinese('当前液位') },
  directions: { H: { fixed: keepChinese('递增') }, C: { fixed: keepChinese('递减') } },
  relayLabels: [{ fixed: keepChinese('停止工作') }, { fixed: keepChinese('工作中') }],
};
