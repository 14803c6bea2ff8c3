import { beforeEach, expect, test, vi } from 'vitest';

/** Mocks the Bluetooth library as it behaves on an iPhone. */
const phone = vi.hoisted(() => ({
  state: 'unknown',
  connect: async () => undefined as unknown,
  listeners: {} as Record<string, ((event: object) => void)[]>,
  emit: (event: string, data: object) => phone.listeners[event]!.forEach(listener => listener(data)),
}));
vi.mock('react-native', () => ({ Platform: { OS: 'ios' } }));
vi.mock('react-native-ble-manager', () => {
  const listen = (event: string) => (listener: (event: object) => void) => {
    (phone.listeners[event] ??= []).push(listener);
    return { remove: () => (phone.listeners[event] = phone.listeners[event]!.filter(other => other !== listener)) };
  };
  return {
    BleState: { Unknown: 'unknown', On: 'on' },
    default: {
      start: async () => undefined,
      checkState: async () => phone.state,
      connect: () => phone.connect(),
      disconnect: async () => undefined,
      getMaximumWriteValueLengthForWithoutResponse: async () => 182,
      read: () => Promise.reject({ code: 3, domain: 'CBATTErrorDomain', message: 'Reading is not permitted.' }),
      write: () => new Promise(() => undefined),
      onDidUpdateState: listen('state'),
      onDisconnectPeripheral: listen('disconnected'),
    },
  };
});
const { ble } = await import('./ble.native');

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test('waits until the user has answered whether the app may use Bluetooth', async () => {
  const onState = vi.fn();
  ble.on('state', onState);
  const state = ble.getState();
  await vi.advanceTimersByTimeAsync(60_000);
  phone.emit('state', { state: 'unknown' });
  phone.emit('state', { state: 'on' });
  expect(await state).toBe('PoweredOn');
  expect(onState.mock.calls).toEqual([['PoweredOn']]);
});

test('rejects with readable errors, and immediately once the device is disconnected', async () => {
  expect(await ble.connect('id', {})).toEqual({ mtu: 185 });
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
  await vi.advanceTimersByTimeAsync(200);
  expect(phone.connect).not.toHaveBeenCalled();
  phone.emit('disconnected', { peripheral: 'id' });
  await vi.advanceTimersByTimeAsync(50);
  await connecting;
  expect(await ble.isConnected('id')).toBe(true);

  phone.connect = () => new Promise(() => undefined);
  const late = ble.connect('other', { timeout: 10_000 }).catch(String);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await late).toContain('in time');
});
