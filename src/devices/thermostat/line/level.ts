/** A level controller is a thermostat that measures whole percent, with the ranges of °C whatever unit it names. */
import { chinese } from '../../../shell/i18n';
import { type ModelRules, ordinary } from './models';

const title = { fixed: chinese('液位') };

export const levelRules: Partial<ModelRules> = {
  sign: '%',
  decimals: 0,
  temperature: { C: ordinary.temperature.C, F: ordinary.temperature.C },
  hysteresis: { C: ordinary.hysteresis.C, F: ordinary.hysteresis.C },
  calibration: { C: 10, F: 10 },
  alarmTitles: { high: { fixed: chinese('上限') }, low: { fixed: chinese('下限') } },
  panelTitles: { A: title, M: title },
  readingTitle: { fixed: chinese('当前液位') },
  directions: { H: { fixed: chinese('递增') }, C: { fixed: chinese('递减') } },
  relayWords: [{ fixed: chinese('停止工作') }, { fixed: chinese('工作中') }],
};
