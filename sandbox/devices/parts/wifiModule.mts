/** The settings that every Wi-Fi module keeps itself, whatever controller is behind it. */
import type { Device, CommandHandler } from '../device.mts';
import { toStateValue } from './state.mts';

/** A family adds fields to `settings`, and methods of its own under "wifimodulewrite" that end in `tell`. */
export function createWifiModule(device: Device) {
  const settings: Record<string, unknown> = { UTC: 8, wechat: 0 };
  const reportSettings = () => device.sendReport('wifimodulereturn', settings);
  const numberHandler =
    (name: string): CommandHandler =>
    ({ param }) => {
      if (typeof toStateValue(param) === 'number') settings[name] = toStateValue(param);
      reportSettings();
    };
  const cityHandler: CommandHandler = ({ param }) => {
    if (Array.isArray(param) && param.length === 2) settings['city'] = param;
    reportSettings();
  };
  return {
    settings,
    reportSettings,
    handlers: { rd: reportSettings, UTC: numberHandler('UTC'), wechat: numberHandler('wechat'), city: cityHandler },
  };
}
