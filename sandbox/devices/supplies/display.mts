/**
 * The display settings of a second-generation power supply or a master, such as the city, the time zone and the
 * backlight.
 */
import type { Device, CommandHandler } from '../device.mts';
import { positions, isInteger } from './registers.mts';

/**
 * `state` is the supply's status array, which contains the backlight and the sleep time. A master has no status array,
 * and uses the default.
 */
export function createDisplayHandlers(
  device: Device,
  state: Record<number, number> = { [positions['B-LED']]: 4, [positions.SLEEP]: 3 },
) {
  const settings = { city: ['深圳', 'Shenzhen'], zone: 27, wechat: 0, unit: undefined as number | undefined };
  // Reports to the broker instead of using `reply`, because some pages of the app send their query over the LAN, but
  // only receive reports from the broker.
  const reportSettings = () => {
    const fahrenheit = settings.unit ?? state[positions.fahrenheit] ?? 0;
    const roomTemperature = fahrenheit ? 74.3 : 23.5;
    const roomHumidity = 48;
    const param = [
      settings.city[0],
      settings.zone,
      roomTemperature,
      roomHumidity,
      fahrenheit,
      settings.city[1],
      settings.wechat,
      0,
      0,
      state[positions['B-LED']],
      state[positions.SLEEP],
    ];
    device.sendRawReport('PROWT', { method: 'front', param });
  };
  /** Creates the handler of a command with a number from `min` to `max`. It ignores other numbers. */
  const createNumberHandler =
    (min: number, max: number, apply: (value: number) => void): CommandHandler =>
    ({ param }) => {
      if (isInteger(param) && param >= min && param <= max) apply(param);
      reportSettings();
    };

  return {
    front: reportSettings,
    power_bl: createNumberHandler(1, 5, level => (state[positions['B-LED']] = level)),
    power_sleep: createNumberHandler(0, 9, minutes => (state[positions.SLEEP] = minutes)),
    utc: createNumberHandler(0, 36, zone => (settings.zone = zone)),
    tm_unit: createNumberHandler(0, 1, unit => (settings.unit = unit)),
    wechat: createNumberHandler(0, 1, on => (settings.wechat = on)),
    city({ param }) {
      if (Array.isArray(param) && param.length === 2) settings.city = param.map(String);
      reportSettings();
    },
  } satisfies Record<string, CommandHandler>;
}
