/** The settings that every Wi-Fi module keeps itself, whatever controller is behind it. */
import type { Device, Reaction } from '../device.mts';
import { plain } from './state.mts';

/** A family adds fields to `settings`, and methods of its own under "wifimodulewrite" that end in `tell`. */
export function wifiModule(device: Device) {
  const settings: Record<string, unknown> = { UTC: 8, wechat: 0 };
  const tell = () => device.say('wifimodulereturn', settings);
  const number =
    (name: string): Reaction =>
    ({ param }) => {
      if (typeof plain(param) === 'number') settings[name] = plain(param);
      tell();
    };
  const city: Reaction = ({ param }) => {
    if (Array.isArray(param) && param.length === 2) settings['city'] = param;
    tell();
  };
  return { settings, tell, hears: { rd: tell, UTC: number('UTC'), wechat: number('wechat'), city } };
}
