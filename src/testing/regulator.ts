/** Mocks a regulator, both as a device of its own and as one channel of a multi-channel controller. */
import { beforeEach, vi } from 'vitest';

import type { DeviceRecord } from '../devices/record';
import { MultiChannelController } from '../devices/regulator/multi/MultiChannelController';
import type { Panel } from '../devices/regulator/panel/Panel';
import type { ValueName } from '../devices/regulator/panel/valueDefinitions';
import { Regulator } from '../devices/regulator/single/Regulator';
import { setLanguage } from '../shell/i18n';
import { TemperatureLogDb } from '../shell/temperatureLog';
import { takeBrokerCalls, openDeviceScreen, mockBackEnd, mockBroker, clearToasts, discardBrokerCalls } from './mocks';
import { mockLan } from './radios';

export const mac = 'A4:C1:38:00:00:1D';
export const time = 1_700_000_000;

/** The default state. `createDeviceReport` and `createChannelReport` convert it into the formats of the two devices. */
// prettier-ignore
export const defaultState = {
  output: 0, mode: 0, power: 1, reading: 21.25, unit: 'C', direction: 0, firstThreshold: 20, secondThreshold: 1.5, thresholdKind: 1,
  delayOn: 0, delay: 30, fault: 0, workState: 1, powerOnState: 2, inching: 1, holdTime: 15, shutdown: 0, all: 1,
  ai: [], lop: [],
};
export type Changes = Partial<Record<keyof typeof defaultState, unknown>>;

export function createDeviceReport(changes?: Changes) {
  const state = { ...defaultState, ...changes };
  // prettier-ignore
  const param = [state.output, state.mode, state.power, state.reading, state.unit, state.direction, state.firstThreshold, state.secondThreshold, -0.5, state.delayOn, state.delay, 1, 30, 0, 5, state.fault, 0, 0, state.shutdown, state.thresholdKind, state.workState, state.powerOnState, state.inching, state.holdTime];
  return { method: 'tm_return', MAC: mac, param, ai: state.ai, lop: state.lop };
}

export function createChannelReport(changes?: Changes) {
  const state = { ...defaultState, ...changes };
  // prettier-ignore
  return [state.reading, state.unit, state.output, state.mode, state.firstThreshold, state.secondThreshold, state.direction, state.power, state.fault, 9, state.thresholdKind, state.workState, 9, state.delayOn, state.delay, state.powerOnState, state.inching, state.holdTime, { lop: [[[4, 20], [5, 20]], state.lop], ai: [[[1, 10], [2, 10], [3, 10]], state.ai] }];
}

/** A change of the state: a running program with this remaining time. */
export const programStatus = (seconds: unknown, paused: unknown = 0) => ({
  ai: [0, 'P1', seconds, 3, 20, 30, paused, 0, 1],
});

const createMocks = () => ({
  broker: mockBroker(),
  network: mockLan(),
  backEnd: mockBackEnd({ '/api/device/getAllDingShi': { result: [] } }),
});
export const mocks = {} as ReturnType<typeof createMocks>;

/** Call this once at the top of a test file. */
export function setUpRegulatorTests(): void {
  beforeEach(() => {
    vi.useFakeTimers({ now: time * 1000 + 250 });
    setLanguage('en');
    clearToasts();
    Object.assign(mocks, createMocks());
    vi.spyOn(TemperatureLogDb, 'queryTemperatureByRange').mockReturnValue(new Promise(() => undefined));
  });
}

export const sendReport = (report: object) => mocks.broker.deliver(`PROWT${mac}`, JSON.stringify(report));
export const takeCommands = () => takeBrokerCalls(mac).filter(step => !step.startsWith('appport'));
export const commandText = (method: string, param: string) =>
  `APPWT 1 {"method":"${method}","param":${param},"time":${time}}`;

export const childDevice = {
  businessId: 'c1',
  macAddress: `${mac}_1`,
  nickName: 'Bed',
  controllerURL: 'Own',
} as DeviceRecord;
export const openSingle = () => openDeviceScreen(Regulator, { macAddress: mac });
export const openMulti = () =>
  openDeviceScreen(MultiChannelController, { macAddress: mac, childDevices: [childDevice] });
export const sendChannels = (changes?: Changes) =>
  sendReport({
    method: 'front',
    info: [changes?.all ?? 1, 1, 0],
    param: [createChannelReport(), createChannelReport(changes)],
  });

/**
 * Both functions open a screen, deliver a first report and discard the messages that were sent until then. `card` opens
 * a multi-channel controller, and returns the panel of its second channel.
 */
export const openPanel = {
  single(changes?: Changes) {
    const screen = openSingle();
    const report = (newChanges?: Changes) => sendReport(createDeviceReport(newChanges));
    report(changes);
    discardBrokerCalls();
    return { screen, panel: screen.panel, report };
  },
  card(changes?: Changes) {
    const screen = openMulti();
    sendChannels(changes);
    discardBrokerCalls();
    return { screen, panel: screen.channels[1]!, report: sendChannels };
  },
};

/** Returns a function that enters a value with the keypad. */
export const enterValue = (name: ValueName, text: string) => (panel: Panel) => {
  panel.openKeypad(name, 1);
  panel.options.keypad.handleConfirm(text);
};
