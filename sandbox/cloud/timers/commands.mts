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
type Order = [word: string, text: (fenLu: string) => object];
type Orders = [code: Code, ...order: Order][];

const onOff = (word: string, text: (on: boolean, fenLu: string) => object): Orders => [
  ['1', word, fenLu => text(true, fenLu)],
  ['0', word, fenLu => text(false, fenLu)],
];
const inWords = (on: boolean) => (on ? 'open' : 'close');
const second = (fenLu: string) => Number(fenLu === '2');

const relay = onOff('ServerProducerToClient', on => ({ method: 'operate', switch: inWords(on) }));
const output = (method: string) => onOff('APPWT', on => ({ method, param: inWords(on) }));
const stop: Orders = [
  ['2', 'APPWT', () => ({ method: 'stop', param: 1 })],
  ['3', 'APPWT', () => ({ method: 'stop', param: 0 })],
];
const thermostat = [...output('relay'), ...stop];

/** By the route of the device's screen: a class holds devices that speak differently, a route does not. */
const orders: Record<string, Orders> = {
  SheBeiCaoZuo: relay,
  SheBeiCaoZuoLiXianKongZhiQi: relay,
  SheBeiCaoZuoKaiJiBangScreen: [
    ['1', 'ServerProducerToClient', () => ({ method: 'poweron' })],
    ['5', 'ServerProducerToClient', () => ({ method: 'restart' })],
    ['0', 'ServerProducerToClient', () => ({ method: 'softoff' })],
  ],
  SheBeiCaoZuoWenDu01Screen: thermostat,
  SheBeiCaoZuoWenDu02Screen: thermostat,
  SheBeiCaoZuoWenDu03Screen: [...output('hot_relay'), ...stop],
  SheBeiCaoZuoWenDu04Screen: thermostat,
  SheBeiCaoZuoYeWeiDingZhiScreen: thermostat,
  SheBeiCaoZuoWenShiDu01: onOff('/setjdqkg', (on, fenLu) => ({
    method: 'setJdqKg',
    commandContent: [second(fenLu) + 1, Number(on)],
  })),
  SheBeiCaoZuoWenShiDu02: onOff('APPWT', (on, fenLu) => ({ method: 'relay', param: [second(fenLu), Number(on)] })),
  SheBeiCaoZuoIndexDianYuanScreen: onOff('PowerWrite', on => ({ method: 'ONOFF', param: Number(on) })),
  SheBeiCaoZuoIndexDianYuan02Screen: onOff('APPWT', on => ({ method: 'ONOFF', param: Number(on) })),
  SheBeiCaoZuoIndexJiaoLiuDianYuanScreen: output('relay'),
  SheBeiCaoZuoDianji: output('pwm_sw'),
  SheBeiCaoZuoYaoKong: onOff('APPWT', on => ({ method: 'send', param: on ? 1 : 3 })),
};

const ordersOf = ({ record }: VirtualDevice) => orders[record.controllerURL] ?? [];

export const commandsOf = (device: VirtualDevice, english: boolean) =>
  ordersOf(device).map(([code]) => ({
    businessId: commands[code].id,
    code,
    name: commands[code].names[english ? 0 : 1],
  }));

/** An id that the device has no command for, such as the empty one, does nothing. */
export function carryOut(device: VirtualDevice, id: string | undefined, fenLu: string) {
  const order = ordersOf(device).find(([code]) => commands[code].id === id);
  if (!order) return;
  const [, word, text] = order;
  const { mac, record } = device;
  // "source" lets the device tell its log what made it switch.
  const said = { ...text(fenLu), MAC: mac, add: record.deviceAddress, source: 'timer' };
  device.hear(word.startsWith('/') ? mac + word : word + mac, JSON.stringify(said));
}
