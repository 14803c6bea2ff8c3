/** The simulated MQTT broker. Clients connect over WebSocket. */
import { createWebSocketStream, type WebSocket } from 'ws';
import { Aedes } from 'aedes';

import type { Log } from '../Log.mts';

/** What the broker does wrong when a client subscribes: it closes the connection, or sends bytes that aren't MQTT. */
export type BrokerTrouble = 'closes' | 'babbles';

export interface Broker {
  trouble: BrokerTrouble | undefined;
  handleConnection(socket: WebSocket): void;
  /** Closes the connections of all clients. */
  disconnectClients(): void;
  publish(topic: string, text: string, retain?: boolean): void;
  close(): Promise<void>;
}

/** `onPublish` gets every message that a client publishes, in the order of arrival. */
export async function startBroker(log: Log, onPublish: (topic: string, text: string) => void): Promise<Broker> {
  const broker = await Aedes.createBroker({
    // No limit. With one, the library's message queue overflows the stack when a test moves the clock by a whole night.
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
      // The library writes a packet in pieces. Combine them into one WebSocket frame, as other brokers do.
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
