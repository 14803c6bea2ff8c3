/** The MQTT broker, reached over WebSocket. It keeps the newest retained message of each topic. */
import { createWebSocketStream, type WebSocket } from 'ws';
import { Aedes } from 'aedes';

import type { Log } from '../Log.mts';

/** What a broker in trouble does to whoever subscribes: it closes the line, or sends what nobody can read. */
export type BrokerTrouble = 'closes' | 'babbles';

export interface Broker {
  trouble: BrokerTrouble | undefined;
  attach(socket: WebSocket): void;
  /** Drops every client at once. */
  disconnectClients(): void;
  publish(topic: string, text: string, retain?: boolean): void;
  close(): Promise<void>;
}

/** `hear` gets every text that a client publishes, in the order of arrival. */
export async function openBroker(log: Log, onPublish: (topic: string, text: string) => void): Promise<Broker> {
  const broker = await Aedes.createBroker({
    // Its queue for more than so many messages at a time fills the stack when the desk's clock is moved by a night.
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
      if (openedBroker.trouble === 'closes') return client.close();
      if (openedBroker.trouble === 'babbles') client.conn.write(Buffer.from('What?'));
      done(null, subscription);
    },
  });
  broker.on('client', client => log.add({ kind: 'connect', client: client.id }));

  const sockets = new Set<WebSocket>();
  const disconnectClients = () => sockets.forEach(socket => socket.terminate());
  const openedBroker: Broker = {
    trouble: undefined,
    disconnectClients,
    attach(socket) {
      sockets.add(socket);
      socket.on('close', () => sockets.delete(socket));
      const stream = createWebSocketStream(socket);
      // The library writes a packet piece by piece; as from any broker, what is ready goes out in one frame.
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
  return openedBroker;
}
