/** A regulator that reports whatever state it is given, as a device of its own and as a channel of a controller with several. */
import { beforeEach, vi } from 'vitest';

import type { DeviceRecord } from '../devices/record';
import { MultiChannel } from '../devices/regulator/multi/MultiChannel';
import type { Panel } from '../devices/regulator/panel/Panel';
import type { ValueName } from '../devices/regulator/panel/values';
import { Regulator } from '../devices/regulator/single/Regulator';
import { setLanguage } from '../shell/i18n';
import { TemperatureLogDb } from '../shell/temperatureLog';
import { takeBrokerCalls, openDevicePage, mockBackEnd, mockBroker, takeToast } from './mocks';
import { mockLan } from './radios';

export const mac = 'A4:C1:38:00:00:1D';
export const time = 1_700_000_000;

/** One state, as each of the two devices writes it. */
// prettier-ignore
export const values = {
  output: 0, mode: 0, power: 1, reading: 21.25, unit: 'C', direction: 0, first: 20, second: 1.5, kind: 1,
  delayOn: 0, delay: 30, fault: 0, work: 1, powerOn: 2, inching: 1, keepTime: 15, shutdown: 0, all: 1,
  ai: [], lop: [],
};
export type Changes = Partial<Record<keyof typeof values, unknown>>;

export function deviceReport(changes?: Changes) {
  const v = { ...values, ...changes };
  // prettier-ignore
  const param = [v.output, v.mode, v.power, v.reading, v.unit, v.direction, v.first, v.second, -0.5, v.delayOn, v.delay, 1, 30, 0, 5, v.fault, 0, 0, v.shutdown, v.kind, v.work, v.powerOn, v.inching, v.keepTime];
  return { method: 'tm_return', MAC: mac, param, ai: v.ai, lop: v.lop };
}

export function channelReport(changes?: Changes) {
  const v = { ...values, ...changes };
  // prettier-ignore
  return [v.reading, v.unit, v.output, v.mode, v.first, v.second, v.direction, v.power, v.fault, 9, v.kind, v.work, 9, v.delayOn, v.delay, v.powerOn, v.inching, v.keepTime, { lop: [[[4, 20], [5, 20]], v.lop], ai: [[[1, 10], [2, 10], [3, 10]], v.ai] }];
}

export const program = (seconds: unknown, paused: unknown = 0) => ({ ai: [0, 'P1', seconds, 3, 20, 30, paused, 0, 1] });

const createMocks = () => ({
  broker: mockBroker(),
  network: mockLan(),
  backEnd: mockBackEnd({ '/api/device/getAllDingShi': { result: [] } }),
});
export const mocks = {} as ReturnType<typeof createMocks>;

/** Called once at the top of a test file. */
export function setUpRegulatorTests(): void {
  beforeEach(() => {
    vi.useFakeTimers({ now: time * 1000 + 250 });
    setLanguage('en');
    takeToast();
    Object.assign(mocks, createMocks());
    vi.spyOn(TemperatureLogDb, 'queryTemperatureByRange').mockReturnValue(new Promise(() => undefined));
  });
}

export const advanceTime = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
export const sendReport = (report: object) => mocks.broker.deliver(`PROWT${mac}`, JSON.stringify(report));
export const takeCommands = () => takeBrokerCalls(mac).filter(step => !step.startsWith('appport'));
export const command = (method: string, param: string) =>
  `APPWT 1 {"method":"${method}","param":${param},"time":${time}}`;

export const childDevice = {
  businessId: 'c1',
  macAddress: `${mac}_1`,
  nickName: 'Bed',
  controllerURL: 'Own',
} as DeviceRecord;
export const openSingle = () => openDevicePage(Regulator, { macAddress: mac });
export const openMulti = () => openDevicePage(MultiChannel, { macAddress: mac, childDevices: [childDevice] });
export const sendChannels = (changes?: Changes) =>
  sendReport({ method: 'front', info: [changes?.all ?? 1, 1, 0], param: [channelReport(), channelReport(changes)] });

/** A screen whose device has reported, with nothing sent since. The card is the second channel's. */
export const openers = {
  single(changes?: Changes) {
    const screen = openSingle();
    const report = (newChanges?: Changes) => sendReport(deviceReport(newChanges));
    report(changes);
    takeCommands();
    return { screen, panel: screen.panel, report };
  },
  card(changes?: Changes) {
    const screen = openMulti();
    sendChannels(changes);
    takeCommands();
    return { screen, panel: screen.channels[1]!, report: sendChannels };
  },
};

export const enterValue = (name: ValueName, text: string) => (panel: Panel) => {
  panel.openKeypad(name, 1);
  panel.options.keypad.handleConfirm(text);
};
