/** A browser has none of the phone's radios: the sandbox plays them, and this is the one socket to it. */
import type { PhoneCalls, PhoneEvents } from './phoneWire';

type Call = keyof PhoneCalls;
type Event = keyof PhoneEvents;
type Heard = { id: number; result?: unknown; error?: string } | { event: Event; data: unknown };

const noPhone = 'This browser has no phone radios: they are played by the sandbox, which does not answer.';
const reopenAfter = 1000;

const waiting = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>();
const listeners = new Map<Event, Set<(data: unknown) => void>>();
let opening: Promise<WebSocket> | undefined;
let lastId = 0;

async function open(): Promise<WebSocket> {
  try {
    // oxlint-disable-next-line house/hermes -- only the browser's forms come here
    const socket = new WebSocket(`${location.origin.replace(/^http/, 'ws')}/phone`);
    await new Promise((resolve, reject) => {
      socket.addEventListener('open', resolve, { once: true });
      socket.addEventListener('close', reject, { once: true });
    });
    socket.addEventListener('message', ({ data }) => heard(JSON.parse(String(data)) as Heard));
    socket.addEventListener('close', lost);
    return socket;
  } catch {
    opening = undefined;
    throw new Error(noPhone);
  }
}

function heard(message: Heard): void {
  if ('event' in message) {
    for (const listener of Array.from(listeners.get(message.event) ?? []))
      try {
        listener(message.data);
      } catch (error) {
        console.error(message.event, error);
      }
    return;
  }
  const call = waiting.get(message.id);
  waiting.delete(message.id);
  if (message.error === undefined) call?.resolve(message.result);
  else call?.reject(new Error(message.error));
}

function lost(): void {
  opening = undefined;
  for (const call of waiting.values()) call.reject(new Error(noPhone));
  waiting.clear();
  setTimeout(() => {
    if (listeners.size) socket().catch(() => undefined);
  }, reopenAfter);
}

const socket = () => (opening ??= open());

/** Asks the phone for something. Opens the socket at the first call; without a sandbox it fails at once. */
export async function askPhone<C extends Call>(call: C, args: PhoneCalls[C][0]): Promise<PhoneCalls[C][1]> {
  const to = await socket();
  return new Promise((resolve, reject) => {
    const id = ++lastId;
    waiting.set(id, { resolve: result => resolve(result as PhoneCalls[C][1]), reject });
    to.send(JSON.stringify({ id, call, args }));
  });
}

/** Listens to what the phone tells by itself; gives the function that ends it. Opens nothing: a call does. */
export function onPhone<E extends Event>(event: E, listener: (data: PhoneEvents[E]) => void): () => void {
  const known = listeners.get(event) ?? new Set();
  listeners.set(event, known);
  const own = (data: unknown) => listener(data as PhoneEvents[E]);
  known.add(own);
  return () => {
    known.delete(own);
    if (!known.size) listeners.delete(event);
  };
}
