/** The simulated MQTT broker. Clients connect over WebSocket. */
import { createWebSocketStream, type WebSocket } from 'ws';
import { Aedes } from 'aedes';

import type { Log } from '../Log.mts';

/**
 * A simulated fault of the broker. When a client subscribes to a topic, the broker closes the connection ("closes") or
 * sends bytes that aren't MQTT ("babbles").
 */
export type BrokerTrouble = 'closes' | 'babbles';

export interface Broker {
  /** The current fault. `undefined` while the broker works normally. */
  trouble: BrokerTrouble | undefined;
  handleConnection(socket: WebSocket): void;
  /** Closes the connections of all clients. */
  disconnectClients(): void;
  publish(topic: string, text: string, retain?: boolean): void;
  close(): Promise<void>;
}

/**
 * Starts the broker. `onPublish` runs for every message that a client publishes, but not for messages from the sandbox
 * itself.
 */
export async function startBroker(log: Log, onPublish: (topic: string, text: string) => void): Promise<Broker> {
  const broker = await Aedes.createBroker({
    // Don't limit how many messages are processed at the same time. With a limit, the library puts messages into a
    // queue. A long queue overflows the stack, for example when a test moves the clock ahead by a whole night.
    concurrency: 0,
    authorizePublish(client, { topic, payload, qos, retain }, done) {
      if (client) {
        const text = payload.toString();
        log.add({ kind: 'publish', client: client.id, topic, text, qos, retain });
        onPublish(topic, text);
      }
      done();
    },
    authorizeSubscribe(client, subscription, done) {
      const { topic, qos } = subscription;
      log.add({ kind: 'subscribe', client: client.id, topic, qos });
      if (startedBroker.trouble === 'closes') return client.close();
      if (startedBroker.trouble === 'babbles') client.conn.write(Buffer.from('What?'));
      done(null, subscription);
    },
  });
  broker.on('client', client => log.add({ kind: 'connect', client: client.id }));

  const sockets = new Set<WebSocket>();
  const disconnectClients = () => sockets.forEach(socket => socket.terminate());
  const startedBroker: Broker = {
    trouble: undefined,
    disconnectClients,
    handleConnection(socket) {
      sockets.add(socket);
      socket.on('close', () => sockets.delete(socket));
      const stream = createWebSocketStream(socket);
      // The library writes each packet in several pieces. Send all pieces in one WebSocket frame, like real brokers.
      Object.assign(stream, {
        _writev: (chunks: { chunk: Buffer }[], done: (error?: Error | null) => void) =>
          socket.send(Buffer.concat(chunks.map(({ chunk }) => chunk)), done),
      });
      broker.handle(stream);
    },
    publish: (topic, text, retain = false) =>
      broker.publish({ cmd: 'publish', topic, payload: text, qos: 1, retain, dup: false }, () => {}),
    async close() {
      disconnectClients();
      await new Promise<void>(done => broker.close(done));
    },
  };
  return startedBroker;
}
