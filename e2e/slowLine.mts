/** A person whose line to the broker takes its time, breaks, or dies without a word. */
import type { Page, WebSocketRoute } from 'playwright-core';

import type { DeskOptions } from './desk.mts';
import { openPerson } from './person.mts';

type Message = string | Buffer;

interface Connection {
  isDead: boolean;
  phoneSocket: WebSocketRoute;
  brokerSocket?: WebSocketRoute;
}

export async function openSlow(options: DeskOptions = {}) {
  /** `each`: what a message needs for its way, in ms, there as well as back. */
  const line = { each: 0 };
  const connections = new Set<Connection>();
  let reconnectDelay = 0;
  const prepare = (page: Page) =>
    page.routeWebSocket(/mqtt/, phoneSocket => {
      const connection: Connection = { isDead: false, phoneSocket };
      const queuedMessages: Message[] = [];
      const delayInOrder = (send: (message: Message) => void) => {
        let lastDeliveryTime = 0;
        return (message: Message) => {
          lastDeliveryTime = Math.max(lastDeliveryTime, Date.now() + line.each);
          setTimeout(() => connection.isDead || send(message), lastDeliveryTime - Date.now());
        };
      };
      const connectToBroker = () => {
        const brokerSocket = (connection.brokerSocket = phoneSocket.connectToServer());
        brokerSocket.onMessage(delayInOrder(message => phoneSocket.send(message)));
        for (const message of queuedMessages.splice(0)) brokerSocket.send(message);
      };
      connections.add(connection);
      phoneSocket.onMessage(
        delayInOrder(message =>
          connection.brokerSocket ? connection.brokerSocket.send(message) : queuedMessages.push(message),
        ),
      );
      phoneSocket.onClose(() => {
        connection.isDead = true;
        connections.delete(connection);
        void connection.brokerSocket?.close();
      });
      if (reconnectDelay) setTimeout(connectToBroker, reconnectDelay);
      else connectToBroker();
      reconnectDelay = 0;
    });
  const desk = await openPerson({ prepare, ...options });
  return {
    ...desk,
    line,
    /** The line breaks, and the next one needs so long to come up. */
    async cut(ms: number) {
      reconnectDelay = ms;
      const oldConnections = [...connections];
      for (const { phoneSocket, brokerSocket } of oldConnections) {
        await brokerSocket?.close();
        await phoneSocket.close();
      }
    },
    /** What either side says on it is lost from now on, and neither knows; a new line works. */
    hang() {
      for (const connection of connections) connection.isDead = true;
    },
  };
}
