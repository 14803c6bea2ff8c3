/** The settings that every Wi-Fi module stores, whatever product it serves. */
import type { Device, CommandHandler } from '../device.mts';
import { toStateValue } from './state.mts';

/**
 * A device family can add fields to `settings`, and its own handlers for "wifimodulewrite". These must end with
 * `reportSettings`.
 */
export function createWifiModule(device: Device) {
  const settings: Record<string, unknown> = { UTC: 8, wechat: 0 };
  const reportSettings = () => device.sendReport('wifimodulereturn', settings);
  const createNumberHandler =
    (name: string): CommandHandler =>
    ({ param }) => {
      if (typeof toStateValue(param) === 'number') settings[name] = toStateValue(param);
      reportSettings();
    };
  const handleCity: CommandHandler = ({ param }) => {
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
      city: handleCity,
    },
  };
}
