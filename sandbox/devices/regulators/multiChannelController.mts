/**
 * A simulated regulator with several channels. The controller has topics for commands and reports about all channels.
 * Each channel has separate topics, which end in "_" and the channel's number.
 */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { createWriteHandlers, onOff, parseNumbers, integerUpTo } from '../parts/ranges.mts';
import { positions, createChannel, type Channel, type ChannelSeed } from './channel.mts';
import { createSettingsHandlers } from './settings.mts';
import { createSensorWiring } from './sensorWiring.mts';

/**
 * Commands that change one channel, but are sent to the topic of the controller. `param` contains the channel's index
 * and the new value.
 */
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

/**
 * Commands that pause or stop a program of one channel, but are sent to the topic of the controller. `param` contains
 * the channel's index and a value. `forwardToChannel` puts this value in a list, because the channel expects a list.
 */
const programCommands = ['AiPause', 'AiStop', 'CircleStop'];

/** Creates the entry of one channel in the controller's overview report. */
const createOverviewRow = ({ state, programs }: Channel) => [
  state[positions.reading],
  state[positions.unit],
  state[positions.output],
  state[positions.mode],
  state[positions.firstThreshold],
  state[positions.secondThreshold],
  state[positions.direction],
  state[positions.power],
  state[positions.fault],
  0,
  state[positions.thresholdKind],
  state[positions.workState],
  0,
  state[positions.switchingDelayEnabled],
  state[positions.switchingDelay],
  state[positions.powerOn],
  state[positions.inching],
  state[positions.holdTime],
  programs.createChannelOverview(),
];

export const createMultiChannelController =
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
    const channels = channelSeeds.map((seed, i) => createChannel(device, `PROWT_${i + 1}`, seed, reportOverview));
    /** The elements are: whether the buzzer is on, and whether the keys are locked. */
    const panelSettings = [0, 0];
    /** The elements are: city, time zone, three unused values, backlight, and minutes until the screen turns off. */
    const settingsRecord: unknown[] = [['深圳', 'Shenzhen'], 27, 0, 0, [], 5, 3];
    const reportSettings = () => device.sendRawReport('PROWT', { method: 'setting', param: settingsRecord });
    const sensorWiring = createSensorWiring(device, channels);

    device.updateRegularly(
      channels.map(({ state }) => state),
      () => {
        for (const channel of channels) {
          const hasChanged = channel.simulateStep();
          if (hasChanged) channel.reportStatus();
        }
      },
    );

    const forwardToChannel: CommandHandler = ({ method, param }) => {
      const [index, value] = Array.isArray(param) ? (param as unknown[]) : [];
      const handleCommand = channels[Number(index)]?.handlers[String(method)];
      handleCommand?.({ param: programCommands.includes(String(method)) ? [value] : value });
    };
    const channelHandlers = channels.map((channel, i) => [
      `APPWT_${i + 1}`,
      { ...channel.handlers, ...createSettingsHandlers(device, channel) },
    ]);

    return {
      reportStatus: reportOverview,
      handlers: {
        ...Object.fromEntries(channelHandlers),
        APPWT: {
          find: reportOverview,
          front: reportOverview,
          ...Object.fromEntries([...channelCommands, ...programCommands].map(method => [method, forwardToChannel])),
          ...createWriteHandlers(panelSettings, { beep: [0, onOff], lock: [1, onOff] }, reportOverview),
          e_stop({ param }) {
            const [power] = parseNumbers(param, onOff) ?? [];
            if (power !== undefined)
              for (const { state, updateState, reportStatus } of channels) {
                state[positions.power] = power;
                updateState();
                reportStatus();
              }
            reportOverview();
          },
          setting: reportSettings,
          ...createWriteHandlers(
            settingsRecord,
            { utc: [1, integerUpTo(36)], light_lv: [5, integerUpTo(8)], sleep: [6, integerUpTo(8)] },
            reportSettings,
          ),
          city({ param }) {
            if (Array.isArray(param) && param.length === 2) settingsRecord[0] = param.map(String);
            reportSettings();
          },
          ...sensorWiring.handlers,
        },
      },
      controls: {
        ...sensorWiring.controls,
        /**
         * Lets a test control one channel, in the same way as a device with a single regulator. `number` is the
         * channel's number, starting at 1.
         */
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
