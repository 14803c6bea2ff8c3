/** What the back end can have a device do when a record is due, and the text that makes each kind of device do it. */
import type { VirtualDevice } from '../../types.mts';

/** By their code. Apps know "0" to "3" only. */
const commands = {
  '1': { id: 'command-on', names: ['On', '开'] },
  '0': { id: 'command-off', names: ['Off', '关'] },
  '2': { id: 'command-stop', names: ['E-stop', '急停'] },
  '3': { id: 'command-release', names: ['Release', '解除急停'] },
  '5': { id: 'command-restart', names: ['Restart', '重启'] },
} as const;
type Code = keyof typeof commands;

/** The topic's word, and the text for an output of the device. */
type TopicAndMessage = [word: string, text: (fenLu: string) => object];
type DeviceCommands = [code: Code, ...order: TopicAndMessage][];

const createOnOffCommands = (topicName: string, text: (on: boolean, fenLu: string) => object): DeviceCommands => [
  ['1', topicName, fenLu => text(true, fenLu)],
  ['0', topicName, fenLu => text(false, fenLu)],
];
const toOpenOrClose = (on: boolean) => (on ? 'open' : 'close');
const isSecondOutput = (fenLu: string) => Number(fenLu === '2');

const relayCommands = createOnOffCommands('ServerProducerToClient', on => ({
  method: 'operate',
  switch: toOpenOrClose(on),
}));
const createOutputCommands = (method: string) =>
  createOnOffCommands('APPWT', on => ({ method, param: toOpenOrClose(on) }));
const stopCommands: DeviceCommands = [
  ['2', 'APPWT', () => ({ method: 'stop', param: 1 })],
  ['3', 'APPWT', () => ({ method: 'stop', param: 0 })],
];
const thermostatCommands = [...createOutputCommands('relay'), ...stopCommands];

/** By the route of the device's screen: a class holds devices that speak differently, a route does not. */
const commandsByRoute: Record<string, DeviceCommands> = {
  SheBeiCaoZuo: relayCommands,
  SheBeiCaoZuoLiXianKongZhiQi: relayCommands,
  SheBeiCaoZuoKaiJiBangScreen: [
    ['1', 'ServerProducerToClient', () => ({ method: 'poweron' })],
    ['5', 'ServerProducerToClient', () => ({ method: 'restart' })],
    ['0', 'ServerProducerToClient', () => ({ method: 'softoff' })],
  ],
  SheBeiCaoZuoWenDu01Screen: thermostatCommands,
  SheBeiCaoZuoWenDu02Screen: thermostatCommands,
  SheBeiCaoZuoWenDu03Screen: [...createOutputCommands('hot_relay'), ...stopCommands],
  SheBeiCaoZuoWenDu04Screen: thermostatCommands,
  SheBeiCaoZuoYeWeiDingZhiScreen: thermostatCommands,
  SheBeiCaoZuoWenShiDu01: createOnOffCommands('/setjdqkg', (on, fenLu) => ({
    method: 'setJdqKg',
    commandContent: [isSecondOutput(fenLu) + 1, Number(on)],
  })),
  SheBeiCaoZuoWenShiDu02: createOnOffCommands('APPWT', (on, fenLu) => ({
    method: 'relay',
    param: [isSecondOutput(fenLu), Number(on)],
  })),
  SheBeiCaoZuoIndexDianYuanScreen: createOnOffCommands('PowerWrite', on => ({ method: 'ONOFF', param: Number(on) })),
  SheBeiCaoZuoIndexDianYuan02Screen: createOnOffCommands('APPWT', on => ({ method: 'ONOFF', param: Number(on) })),
  SheBeiCaoZuoIndexJiaoLiuDianYuanScreen: createOutputCommands('relay'),
  SheBeiCaoZuoDianji: createOutputCommands('pwm_sw'),
  SheBeiCaoZuoYaoKong: createOnOffCommands('APPWT', on => ({ method: 'send', param: on ? 1 : 3 })),
};

const findDeviceCommands = ({ record }: VirtualDevice) => commandsByRoute[record.controllerURL] ?? [];

export const listCommands = (device: VirtualDevice, english: boolean) =>
  findDeviceCommands(device).map(([code]) => ({
    businessId: commands[code].id,
    code,
    name: commands[code].names[english ? 0 : 1],
  }));

/** An id that the device has no command for, such as the empty one, does nothing. */
export function runCommand(device: VirtualDevice, id: string | undefined, fenLu: string) {
  const command = findDeviceCommands(device).find(([code]) => commands[code].id === id);
  if (!command) return;
  const [, topicName, createMessage] = command;
  const { mac, record } = device;
  // "source" lets the device tell its log what made it switch.
  const message = { ...createMessage(fenLu), MAC: mac, add: record.deviceAddress, source: 'timer' };
  device.receive(topicName.startsWith('/') ? mac + topicName : topicName + mac, JSON.stringify(message));
}
