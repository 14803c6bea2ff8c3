/** The controller with several channels. Each is also a regulator of its own, under the device's address and its number. */
import type { Family, Reaction } from '../device.mts';
import { checkedWrites, onOff, taken, upTo } from '../parts/ranges.mts';
import { at, channel, type Channel, type Start } from './channel.mts';
import { ownSettings } from './ownSettings.mts';
import { sensors } from './sensors.mts';

/** What the controller hands on to the channel whose index comes first in `param`. */
const channelCommands = [
  'oprate',
  'relay',
  'mode',
  'stemp',
  'btemp',
  'delay',
  'sw_dly',
  'poweron',
  'insh_sw',
  'insh_time',
];

/** The same, but a regulator takes their value in a list. */
const programCommands = ['AiPause', 'AiStop', 'CircleStop'];

/** A channel as the overview has it. */
const card = ({ state, programs }: Channel) => [
  ...[at.reading, at.unit, at.output, at.mode, at.first, at.second, at.direction, at.power, at.fault].map(
    i => state[i],
  ),
  0,
  state[at.kind],
  state[at.work],
  0,
  ...[at.delayOn, at.delay, at.powerOn, at.inching, at.keepTime].map(i => state[i]),
  programs.record(),
];

export const multiChannel =
  (...starts: Start[]): Family =>
  device => {
    const front = () => {
      const power = Number(channels.some(({ state }) => state[at.power]));
      device.say('PROWT', { method: 'front', info: [power, ...keys], param: channels.map(card), ERR: 0 });
    };
    const channels = starts.map((start, i) => channel(device, `PROWT_${i + 1}`, start, front));
    /** Buzzer and key lock. */
    const keys = [0, 0];
    /** City, time zone, three places that nobody reads, backlight, minutes until the screen goes off. */
    const record: unknown[] = [['深圳', 'Shenzhen'], 27, 0, 0, [], 5, 3];
    const setting = () => device.sayBare('PROWT', { method: 'setting', param: record });
    const wiring = sensors(device, channels);

    device.live(
      channels.map(({ state }) => state),
      () => channels.forEach(one => one.live() && one.tell()),
    );

    const handOn: Reaction = ({ method, param }) => {
      const [index, value] = Array.isArray(param) ? (param as unknown[]) : [];
      channels[Number(index)]?.hears[String(method)]?.({
        param: programCommands.includes(String(method)) ? [value] : value,
      });
    };
    return {
      status: front,
      hears: {
        ...Object.fromEntries(
          channels.map((one, i) => [`APPWT_${i + 1}`, { ...one.hears, ...ownSettings(device, one) }]),
        ),
        APPWT: {
          find: front,
          front,
          ...Object.fromEntries([...channelCommands, ...programCommands].map(method => [method, handOn])),
          ...checkedWrites(keys, { beep: [0, onOff], lock: [1, onOff] }, front),
          e_stop({ param }) {
            const [power] = taken(param, onOff) ?? [];
            for (const { state, settle, tell } of power === undefined ? [] : channels) {
              state[at.power] = power;
              settle();
              tell();
            }
            front();
          },
          setting,
          ...checkedWrites(record, { utc: [1, upTo(36)], light_lv: [5, upTo(8)], sleep: [6, upTo(8)] }, setting),
          city({ param }) {
            if (Array.isArray(param) && param.length === 2) record[0] = param.map(String);
            setting();
          },
          ...wiring.hears,
        },
      },
      controls: {
        ...wiring.controls,
        /** The controls of a single regulator, for the channel of that number. */
        channel({ number, ...controls }: { number: number }) {
          const own: Record<string, (value: never) => void> = channels[number - 1]?.controls ?? {};
          for (const [name, value] of Object.entries(controls)) {
            if (!Object.hasOwn(own, name)) throw new Error(`channel ${number} has no control "${name}"`);
            own[name]!(value as never);
          }
        },
      },
    };
  };
