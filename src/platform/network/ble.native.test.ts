import { beforeEach, expect, test, vi } from 'vitest';
import { advanceTime } from '../../testing/time';

/** Mocks the Bluetooth library as it behaves on an iPhone, or on Android if a test changes `OS`. */
const phone = vi.hoisted(() => ({
  OS: 'ios',
  checkState: async () => 'unknown',
  /** The arguments of the last request to a characteristic, without the data. */
  lastRequest: [] as string[],
  subscribe: () => undefined as unknown,
  requestMtu: async () => 512,
  connect: async () => undefined as unknown,
  listeners: {} as Record<string, ((event: object) => void)[]>,
  emit: (event: string, data: object) => phone.listeners[event]!.forEach(listener => listener(data)),
}));
vi.mock('react-native', () => ({ Platform: phone }));
vi.mock('react-native-ble-manager', () => {
  const listen = (event: string) => (listener: (event: object) => void) => {
    (phone.listeners[event] ??= []).push(listener);
    return { remove: () => (phone.listeners[event] = phone.listeners[event]!.filter(other => other !== listener)) };
  };
  return {
    BleState: { Unknown: 'unknown', On: 'on' },
    default: {
      start: async () => undefined,
      checkState: () => phone.checkState(),
      connect: () => phone.connect(),
      disconnect: async () => undefined,
      requestMTU: () => phone.requestMtu(),
      // An iPhone says this until it knows the services.
      getMaximumWriteValueLengthForWithoutResponse: async () => 20,
      read: () => Promise.reject({ code: 3, domain: 'CBATTErrorDomain', message: 'Reading is not permitted.' }),
      write: (...request: string[]) => {
        phone.lastRequest = request.slice(0, 3);
        return new Promise(() => undefined);
      },
      startNotification: async (...request: string[]) => {
        phone.lastRequest = request;
        return phone.subscribe();
      },
      onDidUpdateState: listen('state'),
      onDisconnectPeripheral: listen('disconnected'),
      onDidUpdateValueForCharacteristic: listen('value'),
      onDidUpdateNotificationStateFor: listen('notificationState'),
    },
  };
});
const { ble } = await import('./ble.native');

const fullUuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`;

beforeEach(() => {
  Object.assign(phone, { OS: 'ios', connect: async () => undefined });
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test('waits until the user has answered whether the app may use Bluetooth', async () => {
  const onState = vi.fn();
  ble.on('state', onState);
  const state = ble.getState();
  await advanceTime(60_000);
  phone.emit('state', { state: 'unknown' });
  phone.emit('state', { state: 'on' });
  expect(await state).toBe('PoweredOn');
  expect(onState.mock.calls).toEqual([['PoweredOn']]);
});

test('gets the state even if an iPhone reports it just before the answer "unknown"', async () => {
  phone.checkState = async () => {
    phone.emit('state', { state: 'on' });
    return 'unknown';
  };
  expect(await ble.getState()).toBe('PoweredOn');
});

test('rejects with readable errors, and immediately once the device is disconnected', async () => {
  // An iPhone splits writes that don't fit into one packet.
  expect(await ble.connect('id', {})).toEqual({ mtu: 515 });
  await expect(ble.read('id', 'a', 'b')).rejects.toThrow('Reading is not permitted.');
  phone.emit('disconnected', { peripheral: 'id' });
  expect(await ble.isConnected('id')).toBe(false);
  await expect(ble.write('id', 'a', 'b', '', true)).rejects.toThrow('not connected');
});

test('connects only after the previous connection has ended, and gives up after the timeout', async () => {
  await ble.connect('id', {});
  await ble.disconnect('id');
  phone.connect = vi.fn(async () => undefined);
  const connecting = ble.connect('id', {});
  await advanceTime(200);
  expect(phone.connect).not.toHaveBeenCalled();
  phone.emit('disconnected', { peripheral: 'id' });
  await advanceTime(50);
  await connecting;
  expect(await ble.isConnected('id')).toBe(true);

  phone.connect = () => new Promise(() => undefined);
  const late = ble.connect('other', { timeout: 10_000 }).catch(String);
  await advanceTime(10_000);
  expect(await late).toContain('in time');
});

test('reports an error for each disconnection that the app did not ask for, and answers the waiting commands', async () => {
  const errors: (string | undefined)[] = [];
  const stopListening = ble.on('disconnected', ({ error }) => errors.push(error));
  const loseConnection = async (reason: object) => {
    await ble.connect('id', {});
    const waitingCommand = ble.write('id', 'a', 'b', '', true);
    phone.emit('disconnected', { peripheral: 'id', ...reason });
    await expect(waitingCommand).rejects.toThrow('not connected');
  };
  await loseConnection({ domain: 'CBErrorDomain', code: 6 });
  // Phones give no reason if the user has switched Bluetooth off.
  await loseConnection({});
  await loseConnection({ status: 0 });
  await ble.connect('id', {});
  await ble.disconnect('id');
  phone.emit('disconnected', { peripheral: 'id' });
  expect(errors).toEqual(['CBErrorDomain 6', expect.any(String), expect.any(String), undefined]);
  stopListening();
});

test('uses the smallest MTU if an Android phone gets no other one, unless the connection was lost', async () => {
  phone.OS = 'android';
  const connect = async () => {
    const connecting = ble.connect('id', { mtu: 512 }).catch(String);
    await advanceTime(50);
    return connecting;
  };
  phone.requestMtu = () => Promise.reject('Error requesting MTU status = 4');
  expect(await connect()).toEqual({ mtu: 23 });
  phone.requestMtu = () => {
    // The library rejects first, and reports the disconnection after that.
    setTimeout(() => phone.emit('disconnected', { peripheral: 'id', status: 8 }));
    return Promise.reject('Device disconnected');
  };
  expect(await connect()).toContain('disconnected');
});

test('notices on an iPhone that a device has refused a subscription', async () => {
  await ble.connect('id', {});
  const subscribe = () => ble.setNotifications('id', fullUuid('a7f0'), fullUuid('a7f3'), true);
  const emitState = (characteristic: string, error?: object) =>
    phone.emit('notificationState', { peripheral: 'id', characteristic, isNotifying: !error, ...error });
  // The library resolves in both cases.
  phone.subscribe = () => emitState('a7f3', { domain: 'CBATTErrorDomain', code: 6 });
  await expect(subscribe()).rejects.toThrow('CBATTErrorDomain 6');
  phone.subscribe = () => {
    emitState('a7f4', { domain: 'CBATTErrorDomain', code: 6 });
    emitState('a7f3');
  };
  await subscribe();
});

test('shortens only standard UUIDs for the library, and expands them in events', async () => {
  const ownUuid = '6e400001-b5a3-f393-e0a9-e50e24dcca9e';
  await ble.connect('id', {});
  void ble.write('id', ownUuid, fullUuid('a8f1'), '', true).catch(() => undefined);
  expect(phone.lastRequest).toEqual(['id', ownUuid, 'a8f1']);
  phone.subscribe = () => undefined;
  await ble.setNotifications('id', fullUuid('a8f0'), fullUuid('a8f3'), true);
  expect(phone.lastRequest).toEqual(['id', 'a8f0', 'a8f3']);
  const onValue = vi.fn();
  const stopListening = ble.on('value', onValue);
  // An iPhone reports short UUIDs, and Android long ones.
  for (const [service, characteristic] of [
    ['a8f0', 'a8f3'],
    [fullUuid('a8f0'), fullUuid('a8f3')],
  ])
    phone.emit('value', { peripheral: 'id', service, characteristic, value: [1] });
  const event = { id: 'id', service: fullUuid('a8f0'), characteristic: fullUuid('a8f3'), value: 'AQ==' };
  expect(onValue.mock.calls).toEqual([[event], [event]]);
  stopListening();
});
