/** What a module of the second generation keeps for its display: city, time zone, notices, backlight and sleep. */
import type { Device, CommandHandler } from '../device.mts';
import { positions, isWhole } from './registers.mts';

/** `state`: the supply's registers, two of which are these settings; a master has none. */
export function createDisplayHandlers(
  device: Device,
  state: Record<number, number> = { [positions['B-LED']]: 4, [positions.SLEEP]: 3 },
) {
  const settings = { city: ['深圳', 'Shenzhen'], zone: 27, wechat: 0, unit: undefined as number | undefined };
  // Over all ways: a page that asks on the local network may listen on the broker alone.
  const reportSettings = () => {
    const fahrenheit = settings.unit ?? state[positions.fahrenheit] ?? 0;
    const roomClimate = [fahrenheit ? 74.3 : 23.5, 48, fahrenheit];
    const display = [state[positions['B-LED']], state[positions.SLEEP]];
    const param = [
      settings.city[0],
      settings.zone,
      ...roomClimate,
      settings.city[1],
      settings.wechat,
      0,
      0,
      ...display,
    ];
    device.sendUnnamedReport('PROWT', { method: 'front', param });
  };
  const createNumberHandler =
    (min: number, max: number, apply: (value: number) => void): CommandHandler =>
    ({ param }) => {
      if (isWhole(param) && param >= min && param <= max) apply(param);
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
