/** Connects a test to the simulated phone, in the same way as the app connects from a browser tab. */
import { WebSocket } from 'ws';

import type { PhoneCalls, PhoneEvents } from '../../src/platform/phoneProtocol.ts';

export async function connectToPhone(url: string) {
  const socket = new WebSocket(url);
  const pendingCalls = new Map<number, { resolve(result: never): void; reject(error: Error): void }>();
  const receivedEvents: [string, unknown][] = [];
  const eventWaiters = new Set<() => void>();
  socket.on('message', data => {
    const { id, result, error, event, data: eventData } = JSON.parse((data as Buffer).toString());
    if (event) {
      receivedEvents.push([event, eventData]);
      eventWaiters.forEach(checkEvents => checkEvents());
      return;
    }
    const pendingCall = pendingCalls.get(id)!;
    if (error === undefined) pendingCall.resolve(result as never);
    else pendingCall.reject(new Error(error));
  });
  await new Promise(resolve => socket.once('open', resolve));
  let callCount = 0;
  return {
    close: () => socket.close(),
    call: <C extends keyof PhoneCalls>(callName: C, args: PhoneCalls[C][0]) =>
      new Promise<PhoneCalls[C][1]>((resolve, reject) => {
        callCount++;
        pendingCalls.set(callCount, { resolve, reject });
        socket.send(JSON.stringify({ id: callCount, call: callName, args }));
      }),
    /**
     * Resolves to the data of an event with this name, as soon as one has arrived. Events from before the call are
     * returned too, but no event is returned twice.
     */
    nextEvent: <E extends keyof PhoneEvents>(name: E, matches: (data: PhoneEvents[E]) => boolean = () => true) =>
      new Promise<PhoneEvents[E]>(resolve => {
        const checkEvents = () => {
          const index = receivedEvents.findIndex(([event, data]) => event === name && matches(data as PhoneEvents[E]));
          if (index < 0) return;
          eventWaiters.delete(checkEvents);
          const [, eventData] = receivedEvents[index]!;
          receivedEvents.splice(index, 1);
          resolve(eventData as PhoneEvents[E]);
        };
        eventWaiters.add(checkEvents);
        checkEvents();
      }),
  };
}
