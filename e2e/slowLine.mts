/** Simulates a bad connection to the broker. */
import type { Page, WebSocketRoute } from 'playwright-core';

import type { DeskOptions } from './desk.mts';
import { openPerson } from './person.mts';

type Message = string | Buffer;

interface Connection {
  /** Whether messages are lost in both directions. */
  isDead: boolean;
  phoneSocket: WebSocketRoute;
  brokerSocket?: WebSocketRoute;
}

/** Opens a desk (see `openPerson`) whose connection to the broker can be slow, break or hang. */
export async function openSlow(options: DeskOptions = {}) {
  /** A test can change this. `each` is the delay of each message in ms, in both directions. */
  const line = { each: 0 };
  const connections = new Set<Connection>();
  let reconnectDelay = 0;
  const prepare = (page: Page) =>
    page.routeWebSocket(/mqtt/, phoneSocket => {
      const connection: Connection = { isDead: false, phoneSocket };
      const queuedMessages: Message[] = [];
      /** Returns a function that delays messages by `line.each`, but keeps their order when the delay changes. */
      const delayInOrder = (send: (message: Message) => void) => {
        let lastDeliveryTime = 0;
        return (message: Message) => {
          lastDeliveryTime = Math.max(lastDeliveryTime, Date.now() + line.each);
          setTimeout(() => {
            if (!connection.isDead) send(message);
          }, lastDeliveryTime - Date.now());
        };
      };
      const connectToBroker = () => {
        const brokerSocket = phoneSocket.connectToServer();
        connection.brokerSocket = brokerSocket;
        brokerSocket.onMessage(delayInOrder(message => phoneSocket.send(message)));
        for (const message of queuedMessages.splice(0)) brokerSocket.send(message);
      };
      connections.add(connection);
      phoneSocket.onMessage(
        delayInOrder(message => {
          if (connection.brokerSocket) connection.brokerSocket.send(message);
          else queuedMessages.push(message);
        }),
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
    /** Closes the connection. The next one takes this many ms until it reaches the broker. */
    async cut(ms: number) {
      reconnectDelay = ms;
      const oldConnections = [...connections];
      for (const { phoneSocket, brokerSocket } of oldConnections) {
        await brokerSocket?.close();
        await phoneSocket.close();
      }
    },
    /** From now on, all messages on the present connection are lost, but it stays open. A new connection works. */
    hang() {
      for (const connection of connections) connection.isDead = true;
    },
  };
}
