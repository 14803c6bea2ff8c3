/** How often a device uploads to the log service: a value and its unit (1 minutes, 0 seconds), in four dialects. */
import type { Device, Reaction } from '../device.mts';
import { onOff, taken, upTo } from './ranges.mts';

const atFirst = () => [5, 1];

/** Writes the pair from that place on, if it is one. Whether or not, the device then says what holds. */
export const setFrequency =
  (record: unknown[], place: number, tell = () => {}, mostMinutes = 5): Reaction =>
  ({ param }) => {
    const [value = 0, minutes] = taken(param, upTo(60), onOff) ?? [];
    if (value && (!minutes || value <= mostMinutes)) record.splice(place, 2, value, minutes);
    tell();
  };

/** For "wifimodulewrite": the first generation of supplies and the meter leave it to their module. */
export function moduleFrequency({ wifi }: Device) {
  const pair = atFirst();
  wifi.settings['ali'] = pair;
  return { alilog: setFrequency(pair, 0, wifi.tell) };
}

/** The second generation. Its status comes last, since the device list takes whatever came last for it. */
export function ownFrequency(device: Device, status: () => void, word = 'PROWT') {
  const pair = atFirst();
  const tell = () => {
    device.answer({ method: 'alilog', param: pair }, word);
    status();
  };
  return { ralilog: tell, walilog: setFrequency(pair, 0, tell, 60) };
}
