/** Simulates a bad connection to the broker. */
import type { Page, WebSocketRoute } from 'playwright-core';

import type { AppOptions } from './openApp.mts';
import { openAppWithInput } from './openAppWithInput.mts';

type Message = string | Buffer;

interface ProxiedConnection {
  /** Whether messages are lost in both directions. */
  isDead: boolean;
  phoneSocket: WebSocketRoute;
  brokerSocket?: WebSocketRoute;
}

/** Like `openAppWithInput`, but a test can make the connection to the broker slow, break it or stall it. */
export async function openAppWithBadConnection(options: AppOptions = {}) {
  /** `messageDelay` is the delay of each message in ms, in both directions. Tests may change it. */
  const connection = { messageDelay: 0 };
  const proxiedConnections = new Set<ProxiedConnection>();
  /** The delay until the next connection reaches the broker, in ms. */
  let reconnectDelay = 0;
  const prepare = (page: Page) =>
    page.routeWebSocket(/mqtt/, phoneSocket => {
      const proxiedConnection: ProxiedConnection = { isDead: false, phoneSocket };
      /** What the app has sent before this connection has reached the broker. */
      const queuedMessages: Message[] = [];
      /** Returns a function that delays messages by `messageDelay`, but keeps their order when the delay changes. */
      const delayInOrder = (send: (message: Message) => void) => {
        let lastDeliveryTime = 0;
        return (message: Message) => {
          lastDeliveryTime = Math.max(lastDeliveryTime, Date.now() + connection.messageDelay);
          setTimeout(() => {
            if (!proxiedConnection.isDead) send(message);
          }, lastDeliveryTime - Date.now());
        };
      };
      const connectToBroker = () => {
        const brokerSocket = phoneSocket.connectToServer();
        proxiedConnection.brokerSocket = brokerSocket;
        brokerSocket.onMessage(delayInOrder(message => phoneSocket.send(message)));
        for (const message of queuedMessages.splice(0)) brokerSocket.send(message);
      };
      proxiedConnections.add(proxiedConnection);
      phoneSocket.onMessage(
        delayInOrder(message => {
          if (proxiedConnection.brokerSocket) proxiedConnection.brokerSocket.send(message);
          else queuedMessages.push(message);
        }),
      );
      phoneSocket.onClose(() => {
        proxiedConnection.isDead = true;
        proxiedConnections.delete(proxiedConnection);
        void proxiedConnection.brokerSocket?.close();
      });
      if (reconnectDelay) setTimeout(connectToBroker, reconnectDelay);
      else connectToBroker();
      reconnectDelay = 0;
    });
  const app = await openAppWithInput({ prepare, ...options });
  return {
    ...app,
    connection,
    /** Closes the connection. The next one takes this many ms until it reaches the broker. */
    async disconnectFor(ms: number) {
      reconnectDelay = ms;
      const oldConnections = [...proxiedConnections];
      for (const { phoneSocket, brokerSocket } of oldConnections) {
        await brokerSocket?.close();
        await phoneSocket.close();
      }
    },
    /** From now on, all messages on the present connection are lost, but it stays open. A new connection works. */
    stallConnection() {
      for (const proxiedConnection of proxiedConnections) proxiedConnection.isDead = true;
    },
  };
}
