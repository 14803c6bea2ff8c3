import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { advanceTime, flushPromises } from '../testing/time';

/** A WebSocket that records sent messages and receives what the test gives it. */
class FakeSocket extends EventTarget {
  static isReachable = true;
  static instances: FakeSocket[] = [];
  sent: { id: number; call: string; args: unknown }[] = [];
  constructor(readonly url: string) {
    super();
    FakeSocket.instances.push(this);
    queueMicrotask(() => this.dispatchEvent(new Event(FakeSocket.isReachable ? 'open' : 'close')));
  }
  send(text: string) {
    this.sent.push(JSON.parse(text) as FakeSocket['sent'][0]);
  }
  receive(message: object) {
    this.dispatchEvent(new MessageEvent('message', { data: JSON.stringify(message) }));
  }
}
const newest = () => FakeSocket.instances.at(-1)!;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('WebSocket', FakeSocket);
  vi.stubGlobal('location', { origin: 'http://desk' });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('sends all calls over one socket, receives events and reconnects after the connection was lost', async () => {
  const { callSimulatedPhone, onPhoneEvent } = await import('./callSimulatedPhone');
  const states: string[] = [];
  const stopListening = onPhoneEvent('ble.state', state => states.push(state));
  expect(FakeSocket.instances).toEqual([]);

  const [first, second] = [callSimulatedPhone('ble.state', {}), callSimulatedPhone('ble.isConnected', { id: 'a' })];
  await flushPromises();
  expect(FakeSocket.instances.map(socket => socket.url)).toEqual(['ws://desk/phone']);
  expect(newest().sent[1]).toEqual({ id: 2, call: 'ble.isConnected', args: { id: 'a' } });
  newest().receive({ id: 2, error: '' });
  newest().receive({ id: 1, result: 'PoweredOn' });
  newest().receive({ event: 'ble.state', data: 'PoweredOff' });
  expect(await first).toBe('PoweredOn');
  await expect(second).rejects.toThrow(Error);
  expect(states).toEqual(['PoweredOff']);

  // When the socket closes, pending calls fail. After the reconnect, listeners still receive events.
  const lost = callSimulatedPhone('ble.state', {}).catch(String);
  await flushPromises();
  newest().dispatchEvent(new Event('close'));
  expect(await lost).toContain('sandbox');
  await advanceTime(1000);
  newest().receive({ event: 'ble.state', data: 'PoweredOn' });
  expect([FakeSocket.instances.length, states.length]).toEqual([2, 2]);

  stopListening();
  newest().dispatchEvent(new Event('close'));
  FakeSocket.isReachable = false;
  await advanceTime(5000);
  expect(FakeSocket.instances).toHaveLength(2);
  await expect(callSimulatedPhone('ble.state', {})).rejects.toThrow('simulated by the sandbox');
});
