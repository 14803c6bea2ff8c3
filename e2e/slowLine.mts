/** A person whose line to the broker takes its time, breaks, or dies without a word. */
import type { Page, WebSocketRoute } from 'playwright-core';

import type { DeskOptions } from './desk.mts';
import { openPerson } from './person.mts';

type Sent = string | Buffer;

interface Line {
  isDead: boolean;
  phone: WebSocketRoute;
  broker?: WebSocketRoute;
}

export async function openSlow(options: DeskOptions = {}) {
  /** `each`: what a message needs for its way, in ms, there as well as back. */
  const line = { each: 0 };
  const lines = new Set<Line>();
  let nextAfter = 0;
  const prepare = (page: Page) =>
    page.routeWebSocket(/mqtt/, phone => {
      const one: Line = { isDead: false, phone };
      const held: Sent[] = [];
      const inTurn = (send: (message: Sent) => void) => {
        let last = 0;
        return (message: Sent) => {
          last = Math.max(last, Date.now() + line.each);
          setTimeout(() => one.isDead || send(message), last - Date.now());
        };
      };
      const connect = () => {
        const broker = (one.broker = phone.connectToServer());
        broker.onMessage(inTurn(message => phone.send(message)));
        for (const message of held.splice(0)) broker.send(message);
      };
      lines.add(one);
      phone.onMessage(inTurn(message => (one.broker ? one.broker.send(message) : held.push(message))));
      phone.onClose(() => {
        one.isDead = true;
        lines.delete(one);
        void one.broker?.close();
      });
      if (nextAfter) setTimeout(connect, nextAfter);
      else connect();
      nextAfter = 0;
    });
  const desk = await openPerson({ prepare, ...options });
  return {
    ...desk,
    line,
    /** The line breaks, and the next one needs so long to come up. */
    async cut(ms: number) {
      nextAfter = ms;
      const old = [...lines];
      for (const { phone, broker } of old) {
        await broker?.close();
        await phone.close();
      }
    },
    /** What either side says on it is lost from now on, and neither knows; a new line works. */
    hang() {
      for (const one of lines) one.isDead = true;
    },
  };
}
