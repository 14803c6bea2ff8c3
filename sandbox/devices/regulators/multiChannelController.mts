/**
 * A simulated regulator with several channels. The controller has topics for commands and reports about all channels.
 * Each channel has separate topics, which end in "_" and the channel's number.
 */
import type { BehaviourFactory, CommandHandler, MessageHandlers } from '../device.mts';
import { createWriteHandlers, integerUpTo, onOff, parseNumbers, toArray } from '../parts/ranges.mts';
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
 * the channel's index and a value. The channel itself expects a list that only contains this value.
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
    const panelSettings = [0, 0];
    const panelPositions = { buzzer: 0, keyLock: 1 };
    const settingsRecord: unknown[] = [['深圳', 'Shenzhen'], 27, 0, 0, [], 5, 3];
    const settingsPositions = { city: 0, timezone: 1, backlight: 5, minutesUntilSleep: 6 };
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

    /** Handles a command for one channel that was sent to the topic of the controller. */
    const forwardToChannel: CommandHandler = ({ method, param }) => {
      const [index, value] = toArray(param);
      const handleCommand = channels[Number(index)]?.handlers[String(method)];
      const expectsList = programCommands.includes(String(method));
      handleCommand?.({ param: expectsList ? [value] : value });
    };
    const switchAllChannels = (power: number) => {
      for (const { state, updateState, reportStatus } of channels) {
        state[positions.power] = power;
        updateState();
        reportStatus();
      }
    };
    /** The handlers of the commands that are sent to the topic of a channel. */
    const channelHandlers: MessageHandlers = {};
    for (const [i, channel] of channels.entries())
      channelHandlers[`APPWT_${i + 1}`] = { ...channel.handlers, ...createSettingsHandlers(device, channel) };

    return {
      reportStatus: reportOverview,
      handlers: {
        ...channelHandlers,
        APPWT: {
          find: reportOverview,
          front: reportOverview,
          ...Object.fromEntries([...channelCommands, ...programCommands].map(method => [method, forwardToChannel])),
          ...createWriteHandlers(
            panelSettings,
            { beep: [panelPositions.buzzer, onOff], lock: [panelPositions.keyLock, onOff] },
            reportOverview,
          ),
          e_stop({ param }) {
            const [power] = parseNumbers(param, onOff) ?? [];
            if (power !== undefined) switchAllChannels(power);
            reportOverview();
          },
          setting: reportSettings,
          ...createWriteHandlers(
            settingsRecord,
            {
              utc: [settingsPositions.timezone, integerUpTo(36)],
              light_lv: [settingsPositions.backlight, integerUpTo(8)],
              sleep: [settingsPositions.minutesUntilSleep, integerUpTo(8)],
            },
            reportSettings,
          ),
          city({ param }) {
            if (Array.isArray(param) && param.length === 2) settingsRecord[settingsPositions.city] = param.map(String);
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
