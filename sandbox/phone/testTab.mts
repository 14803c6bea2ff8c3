/** For tests: a tab that asks the played phone as the app does. */
import { WebSocket } from 'ws';

import type { PhoneCalls, PhoneEvents } from '../../src/platform/phoneWire.ts';

export async function openTab(url: string) {
  const socket = new WebSocket(url);
  const answers = new Map<number, { done(result: never): void; fail(error: Error): void }>();
  const told: [string, unknown][] = [];
  const waiting = new Set<() => void>();
  socket.on('message', data => {
    const { id, result, error, event, data: about } = JSON.parse((data as Buffer).toString());
    if (event) {
      told.push([event, about]);
      waiting.forEach(look => look());
    } else if (error === undefined) answers.get(id)!.done(result as never);
    else answers.get(id)!.fail(new Error(error));
  });
  await new Promise(open => socket.once('open', open));
  let count = 0;
  return {
    close: () => socket.close(),
    ask: <C extends keyof PhoneCalls>(call: C, args: PhoneCalls[C][0]) =>
      new Promise<PhoneCalls[C][1]>((done, fail) => {
        answers.set(++count, { done, fail });
        socket.send(JSON.stringify({ id: count, call, args }));
      }),
    /** The first event of this name that suits and was not taken yet. */
    next: <E extends keyof PhoneEvents>(name: E, suits: (data: PhoneEvents[E]) => boolean = () => true) =>
      new Promise<PhoneEvents[E]>(done => {
        const look = () => {
          const at = told.findIndex(([event, data]) => event === name && suits(data as PhoneEvents[E]));
          if (at < 0) return;
          waiting.delete(look);
          done(told.splice(at, 1)[0]![1] as PhoneEvents[E]);
        };
        waiting.add(look);
        look();
      }),
  };
}
