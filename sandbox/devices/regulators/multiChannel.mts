/** The controller with several channels. Each is also a regulator of its own, under the device's address and its number. */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { createWriteHandlers, onOff, parseNumbers, upTo } from '../parts/ranges.mts';
import { positions, createChannel, type Channel, type ChannelSeed } from './channel.mts';
import { createSettingsHandlers } from './settings.mts';
import { createSensorWiring } from './sensors.mts';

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
const createOverviewRow = ({ state, programs }: Channel) => [
  ...[
    positions.reading,
    positions.unit,
    positions.output,
    positions.mode,
    positions.first,
    positions.second,
    positions.direction,
    positions.power,
    positions.fault,
  ].map(i => state[i]),
  0,
  state[positions.kind],
  state[positions.work],
  0,
  ...[positions.delayOn, positions.delay, positions.powerOn, positions.inching, positions.keepTime].map(i => state[i]),
  programs.createChannelRecord(),
];

export const createMultiChannel =
  (...channelSeeds: ChannelSeed[]): BehaviourFactory =>
  device => {
    const reportOverview = () => {
      const power = Number(channels.some(({ state }) => state[positions.power]));
      device.sendReport('PROWT', {
        method: 'front',
        info: [power, ...panelSettings],
        param: channels.map(createOverviewRow),
        ERR: 0,
      });
    };
    const channels = channelSeeds.map((start, i) => createChannel(device, `PROWT_${i + 1}`, start, reportOverview));
    /** Buzzer and key lock. */
    const panelSettings = [0, 0];
    /** City, time zone, three places that nobody reads, backlight, minutes until the screen goes off. */
    const record: unknown[] = [['深圳', 'Shenzhen'], 27, 0, 0, [], 5, 3];
    const reportSetting = () => device.sendUnnamedReport('PROWT', { method: 'setting', param: record });
    const sensorWiring = createSensorWiring(device, channels);

    device.simulate(
      channels.map(({ state }) => state),
      () => channels.forEach(one => one.simulate() && one.reportStatus()),
    );

    const forwardToChannel: CommandHandler = ({ method, param }) => {
      const [index, value] = Array.isArray(param) ? (param as unknown[]) : [];
      channels[Number(index)]?.handlers[String(method)]?.({
        param: programCommands.includes(String(method)) ? [value] : value,
      });
    };
    return {
      reportStatus: reportOverview,
      handlers: {
        ...Object.fromEntries(
          channels.map((one, i) => [`APPWT_${i + 1}`, { ...one.handlers, ...createSettingsHandlers(device, one) }]),
        ),
        APPWT: {
          find: reportOverview,
          front: reportOverview,
          ...Object.fromEntries([...channelCommands, ...programCommands].map(method => [method, forwardToChannel])),
          ...createWriteHandlers(panelSettings, { beep: [0, onOff], lock: [1, onOff] }, reportOverview),
          e_stop({ param }) {
            const [power] = parseNumbers(param, onOff) ?? [];
            for (const { state, updateState, reportStatus } of power === undefined ? [] : channels) {
              state[positions.power] = power;
              updateState();
              reportStatus();
            }
            reportOverview();
          },
          setting: reportSetting,
          ...createWriteHandlers(
            record,
            { utc: [1, upTo(36)], light_lv: [5, upTo(8)], sleep: [6, upTo(8)] },
            reportSetting,
          ),
          city({ param }) {
            if (Array.isArray(param) && param.length === 2) record[0] = param.map(String);
            reportSetting();
          },
          ...sensorWiring.handlers,
        },
      },
      controls: {
        ...sensorWiring.controls,
        /** The controls of a single regulator, for the channel of that number. */
        channel({ number, ...controls }: { number: number }) {
          const channelControls: Record<string, (value: never) => void> = channels[number - 1]?.controls ?? {};
          for (const [name, value] of Object.entries(controls)) {
            if (!Object.hasOwn(channelControls, name)) throw new Error(`channel ${number} has no control "${name}"`);
            channelControls[name]!(value as never);
          }
        },
      },
    };
  };
