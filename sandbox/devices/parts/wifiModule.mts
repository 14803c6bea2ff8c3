/** The settings that the Wi-Fi module of every device stores, such as the time zone. */
import type { Device, CommandHandler } from '../device.mts';
import { parseCommandValue } from './state.mts';

/**
 * A device family can add its own fields to `settings`, and its own handlers for the topic name "wifimodulewrite". Each
 * of these handlers must call `reportSettings` at the end.
 */
export function createWifiModule(device: Device) {
  /** `UTC` is the time zone, and `wechat` is 1 if the module sends alarm notices by WeChat. */
  const settings: Record<string, unknown> = { UTC: 8, wechat: 0 };
  const reportSettings = () => device.sendReport('wifimodulereturn', settings);
  const createNumberHandler =
    (name: string): CommandHandler =>
    ({ param }) => {
      const value = parseCommandValue(param);
      if (typeof value === 'number') settings[name] = value;
      reportSettings();
    };
  /** The command contains the Chinese and the English name of the city. */
  const setCityAndReport: CommandHandler = ({ param }) => {
    if (Array.isArray(param) && param.length === 2) settings['city'] = param;
    reportSettings();
  };
  return {
    settings,
    reportSettings,
    handlers: {
      rd: reportSettings,
      UTC: createNumberHandler('UTC'),
      wechat: createNumberHandler('wechat'),
      city: setCityAndReport,
    },
  };
}
