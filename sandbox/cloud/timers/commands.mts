/** The commands that timers can send to a device. Each kind of device needs different messages for them. */
import type { SimulatedDevice } from '../../types.mts';

/** The commands by their code. The app only knows the codes "0" to "3". */
const commands = {
  '1': { id: 'command-on', names: ['On', '开'] },
  '0': { id: 'command-off', names: ['Off', '关'] },
  '2': { id: 'command-stop', names: ['E-stop', '急停'] },
  '3': { id: 'command-release', names: ['Release', '解除急停'] },
  '5': { id: 'command-restart', names: ['Restart', '重启'] },
} as const;
type Code = keyof typeof commands;

/** The topic without the MAC address, and a function that creates the message. `fenLu` is the number of the output. */
type TopicAndMessage = [topicName: string, createMessage: (fenLu: string) => object];
type DeviceCommands = [code: Code, ...TopicAndMessage][];

const createOnOffCommands = (
  topicName: string,
  createMessage: (on: boolean, fenLu: string) => object,
): DeviceCommands => [
  ['1', topicName, fenLu => createMessage(true, fenLu)],
  ['0', topicName, fenLu => createMessage(false, fenLu)],
];
const formatSwitchState = (on: boolean) => (on ? 'open' : 'close');
/** Returns 0 for the first output and 1 for the second. */
const getOutputIndex = (fenLu: string) => (fenLu === '2' ? 1 : 0);

const relayCommands = createOnOffCommands('ServerProducerToClient', on => ({
  method: 'operate',
  switch: formatSwitchState(on),
}));
const createOpenCloseCommands = (method: string) =>
  createOnOffCommands('APPWT', on => ({ method, param: formatSwitchState(on) }));
/** The commands that trigger and release the emergency stop. */
const stopCommands: DeviceCommands = [
  ['2', 'APPWT', () => ({ method: 'stop', param: 1 })],
  ['3', 'APPWT', () => ({ method: 'stop', param: 0 })],
];
const thermostatCommands = [...createOpenCloseCommands('relay'), ...stopCommands];

/** The commands that each device supports, by the route of the device's screen. */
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
  SheBeiCaoZuoWenDu03Screen: [...createOpenCloseCommands('hot_relay'), ...stopCommands],
  SheBeiCaoZuoWenDu04Screen: thermostatCommands,
  SheBeiCaoZuoYeWeiDingZhiScreen: thermostatCommands,
  SheBeiCaoZuoWenShiDu01: createOnOffCommands('/setjdqkg', (on, fenLu) => ({
    method: 'setJdqKg',
    commandContent: [getOutputIndex(fenLu) + 1, Number(on)],
  })),
  SheBeiCaoZuoWenShiDu02: createOnOffCommands('APPWT', (on, fenLu) => ({
    method: 'relay',
    param: [getOutputIndex(fenLu), Number(on)],
  })),
  SheBeiCaoZuoIndexDianYuanScreen: createOnOffCommands('PowerWrite', on => ({ method: 'ONOFF', param: Number(on) })),
  SheBeiCaoZuoIndexDianYuan02Screen: createOnOffCommands('APPWT', on => ({ method: 'ONOFF', param: Number(on) })),
  SheBeiCaoZuoIndexJiaoLiuDianYuanScreen: createOpenCloseCommands('relay'),
  SheBeiCaoZuoDianji: createOpenCloseCommands('pwm_sw'),
  SheBeiCaoZuoYaoKong: createOnOffCommands('APPWT', on => ({ method: 'send', param: on ? 1 : 3 })),
};

const findDeviceCommands = ({ record }: SimulatedDevice) => commandsByRoute[record.controllerURL] ?? [];

/** Returns the commands that the user can choose for a timer of this device. */
export const listCommands = (device: SimulatedDevice, isEnglish: boolean) =>
  findDeviceCommands(device).map(([code]) => {
    const { id, names } = commands[code];
    const [english, chinese] = names;
    return { businessId: id, code, name: isEnglish ? english : chinese };
  });

/** Sends the command with this id to a device. Does nothing if the device has no such command. */
export function sendCommand(device: SimulatedDevice, id: string | undefined, fenLu: string) {
  const command = findDeviceCommands(device).find(([code]) => commands[code].id === id);
  if (!command) return;
  const [, topicName, createMessage] = command;
  const { mac, record } = device;
  // Because of "source", the operation log of the device shows a timer as the cause.
  const message = { ...createMessage(fenLu), MAC: mac, add: record.deviceAddress, source: 'timer' };
  device.receive(topicName.startsWith('/') ? mac + topicName : topicName + mac, JSON.stringify(message));
}
