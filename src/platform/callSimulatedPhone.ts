/**
 * Connects the browser version of the app to the sandbox, which simulates the phone: Bluetooth, Wi-Fi, camera,
 * permissions and so on. All calls and events share one WebSocket.
 */
import type { PhoneCalls, PhoneEvents } from './phoneProtocol';

type Call = keyof PhoneCalls;
type Event = keyof PhoneEvents;
type SandboxMessage = { id: number; result?: unknown; error?: string } | { event: Event; data: unknown };

const noSandboxMessage = 'The phone is simulated by the sandbox, which does not respond.';
const reconnectDelay = 1000;

const pendingCalls = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>();
const listeners = new Map<Event, Set<(data: unknown) => void>>();
let socketPromise: Promise<WebSocket> | undefined;
let lastId = 0;

async function openSocket(): Promise<WebSocket> {
  try {
    // oxlint-disable-next-line house/unsupported-on-phones -- only browser versions of platform files use this
    const socket = new WebSocket(`${location.origin.replace(/^http/, 'ws')}/phone`);
    await new Promise((resolve, reject) => {
      socket.addEventListener('open', resolve, { once: true });
      socket.addEventListener('close', reject, { once: true });
    });
    socket.addEventListener('message', ({ data }) => handleMessage(JSON.parse(String(data)) as SandboxMessage));
    socket.addEventListener('close', handleClose);
    return socket;
  } catch {
    // Let the next call try again.
    socketPromise = undefined;
    throw new Error(noSandboxMessage);
  }
}

function handleMessage(message: SandboxMessage): void {
  if ('event' in message) {
    for (const listener of Array.from(listeners.get(message.event) ?? []))
      try {
        listener(message.data);
      } catch (error) {
        console.error(message.event, error);
      }
    return;
  }
  const call = pendingCalls.get(message.id);
  pendingCalls.delete(message.id);
  if (message.error === undefined) call?.resolve(message.result);
  else call?.reject(new Error(message.error));
}

function handleClose(): void {
  socketPromise = undefined;
  for (const call of pendingCalls.values()) call.reject(new Error(noSandboxMessage));
  pendingCalls.clear();
  setTimeout(() => {
    if (listeners.size) getSocket().catch(() => undefined);
  }, reconnectDelay);
}

function getSocket(): Promise<WebSocket> {
  socketPromise ??= openSocket();
  return socketPromise;
}

/**
 * Sends a call to the simulated phone and resolves to its result. The first call opens the socket, and fails
 * immediately if no sandbox runs.
 */
export async function callSimulatedPhone<C extends Call>(call: C, args: PhoneCalls[C][0]): Promise<PhoneCalls[C][1]> {
  const socket = await getSocket();
  return new Promise((resolve, reject) => {
    const id = ++lastId;
    pendingCalls.set(id, { resolve: result => resolve(result as PhoneCalls[C][1]), reject });
    socket.send(JSON.stringify({ id, call, args }));
  });
}

/**
 * Listens to an event of the simulated phone. Returns a function that removes the listener. The first
 * `callSimulatedPhone` opens the socket, not this function.
 */
export function onPhoneEvent<E extends Event>(event: E, listener: (data: PhoneEvents[E]) => void): () => void {
  const eventListeners = listeners.get(event) ?? new Set();
  listeners.set(event, eventListeners);
  const ownListener = (data: unknown) => listener(data as PhoneEvents[E]);
  eventListeners.add(ownListener);
  return () => {
    eventListeners.delete(ownListener);
    if (!eventListeners.size) listeners.delete(event);
  };
}
