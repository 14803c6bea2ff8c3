/** What a module of the second generation keeps for its display: city, time zone, notices, backlight and sleep. */
import type { Device, Reaction } from '../device.mts';
import { at, isWhole } from './registers.mts';

/** `state`: the supply's registers, two of which are these settings; a master has none. */
export function front(device: Device, state: Record<number, number> = { [at['B-LED']]: 4, [at.SLEEP]: 3 }) {
  const kept = { city: ['深圳', 'Shenzhen'], zone: 27, wechat: 0, unit: undefined as number | undefined };
  // Over all ways: a page that asks on the local network may listen on the broker alone.
  const tell = () => {
    const fahrenheit = kept.unit ?? state[at.fahrenheit] ?? 0;
    const room = [fahrenheit ? 74.3 : 23.5, 48, fahrenheit];
    const display = [state[at['B-LED']], state[at.SLEEP]];
    const param = [kept.city[0], kept.zone, ...room, kept.city[1], kept.wechat, 0, 0, ...display];
    device.sayBare('PROWT', { method: 'front', param });
  };
  const between =
    (least: number, most: number, take: (value: number) => void): Reaction =>
    ({ param }) => {
      if (isWhole(param) && param >= least && param <= most) take(param);
      tell();
    };

  return {
    front: tell,
    power_bl: between(1, 5, level => (state[at['B-LED']] = level)),
    power_sleep: between(0, 9, minutes => (state[at.SLEEP] = minutes)),
    utc: between(0, 36, zone => (kept.zone = zone)),
    tm_unit: between(0, 1, unit => (kept.unit = unit)),
    wechat: between(0, 1, on => (kept.wechat = on)),
    city({ param }) {
      if (Array.isArray(param) && param.length === 2) kept.city = param.map(String);
      tell();
    },
  } satisfies Record<string, Reaction>;
}
