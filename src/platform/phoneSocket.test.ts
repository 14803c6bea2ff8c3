/*
 * Runs the socket client against a fake WebSocket and fake timers, through one life of the
 * connection: opening, answers, an event, a loss, the reopening and a final failure. The steps
 * build on each other, since the socket, the listeners and the call ids are shared state of the
 * imported module.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

/** The other end of the socket, in the test's hands. */
class FakeSocket extends EventTarget {
  static there = true;
  static all: FakeSocket[] = [];
  sent: { id: number; call: string; args: unknown }[] = [];
  constructor(readonly url: string) {
    super();
    FakeSocket.all.push(this);
    // The microtask runs after `open` has attached its listeners, which it does right after the
    // constructor returns.
    queueMicrotask(() => this.dispatchEvent(new Event(FakeSocket.there ? 'open' : 'close')));
  }
  send(text: string) {
    this.sent.push(JSON.parse(text) as FakeSocket['sent'][0]);
  }
  say(message: object) {
    this.dispatchEvent(new MessageEvent('message', { data: JSON.stringify(message) }));
  }
}
const newest = () => FakeSocket.all.at(-1)!;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('WebSocket', FakeSocket);
  vi.stubGlobal('location', { origin: 'http://desk' });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('asks over one socket, hears, and comes back after the sandbox has been away', async () => {
  const { askPhone, onPhone } = await import('./phoneSocket');
  const states: string[] = [];
  const end = onPhone('ble.state', state => states.push(state));
  // Listening alone opens no socket; the two calls below share one.
  expect(FakeSocket.all).toEqual([]);

  const [first, second] = [askPhone('ble.state', {}), askPhone('ble.isConnected', { id: 'a' })];
  await vi.advanceTimersByTimeAsync(0);
  expect(FakeSocket.all.map(socket => socket.url)).toEqual(['ws://desk/phone']);
  expect(newest().sent[1]).toEqual({ id: 2, call: 'ble.isConnected', args: { id: 'a' } });
  // The answers come in reverse order, so only the id can match them. An empty error text still
  // rejects, because `heard` compares it with undefined.
  newest().say({ id: 2, error: '' });
  newest().say({ id: 1, result: 'PoweredOn' });
  newest().say({ event: 'ble.state', data: 'PoweredOff' });
  expect(await first).toBe('PoweredOn');
  await expect(second).rejects.toThrow(Error);
  expect(states).toEqual(['PoweredOff']);

  // Whoever waits is told at once, and whoever listens hears the next sandbox too.
  const lost = askPhone('ble.state', {}).catch(String);
  // The call must be sent before the close, as only registered calls are rejected by `lost`.
  await vi.advanceTimersByTimeAsync(0);
  newest().dispatchEvent(new Event('close'));
  expect(await lost).toContain('sandbox');
  await vi.advanceTimersByTimeAsync(1000);
  newest().say({ event: 'ble.state', data: 'PoweredOn' });
  expect([FakeSocket.all.length, states.length]).toEqual([2, 2]);

  // Without a listener, the timer that `lost` starts opens nothing, so the count stays at 2.
  end();
  newest().dispatchEvent(new Event('close'));
  FakeSocket.there = false;
  await vi.advanceTimersByTimeAsync(5000);
  expect(FakeSocket.all).toHaveLength(2);
  await expect(askPhone('ble.state', {})).rejects.toThrow('no phone radios');
});
