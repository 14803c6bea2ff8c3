/** The MQTT broker, reached over WebSocket. It keeps the newest retained message of each topic. */
import { createWebSocketStream, type WebSocket } from 'ws';
import { Aedes } from 'aedes';

import type { Log } from '../log.mts';

/** What a broker in trouble does to whoever subscribes: it closes the line, or sends what nobody can read. */
export type Trouble = 'closes' | 'babbles';

export interface Broker {
  trouble: Trouble | undefined;
  attach(socket: WebSocket): void;
  /** Drops every client at once. */
  cut(): void;
  publish(topic: string, text: string, retain?: boolean): void;
  close(): Promise<void>;
}

/** `hear` gets every text that a client publishes, in the order of arrival. */
export async function openBroker(log: Log, hear: (topic: string, text: string) => void): Promise<Broker> {
  const broker = await Aedes.createBroker({
    // Its queue for more than so many messages at a time fills the stack when the desk's clock is moved by a night.
    concurrency: 0,
    authorizePublish(client, { topic, payload, qos, retain }, pass) {
      if (client) {
        const text = payload.toString();
        log.add({ kind: 'publish', client: client.id, topic, text, qos, retain });
        hear(topic, text);
      }
      pass();
    },
    authorizeSubscribe(client, subscription, pass) {
      const { topic, qos } = subscription;
      log.add({ kind: 'subscribe', client: client.id, topic, qos });
      if (own.trouble === 'closes') return client.close();
      if (own.trouble === 'babbles') client.conn.write(Buffer.from('What?'));
      pass(null, subscription);
    },
  });
  broker.on('client', client => log.add({ kind: 'connect', client: client.id }));

  const sockets = new Set<WebSocket>();
  const cut = () => sockets.forEach(socket => socket.terminate());
  const own: Broker = {
    trouble: undefined,
    cut,
    attach(socket) {
      sockets.add(socket);
      socket.on('close', () => sockets.delete(socket));
      const stream = createWebSocketStream(socket);
      // The library writes a packet piece by piece; as from any broker, what is ready goes out in one frame.
      Object.assign(stream, {
        _writev: (pieces: { chunk: Buffer }[], done: (error?: Error | null) => void) =>
          socket.send(Buffer.concat(pieces.map(({ chunk }) => chunk)), done),
      });
      broker.handle(stream);
    },
    publish: (topic, text, retain = false) =>
      broker.publish({ cmd: 'publish', topic, payload: text, qos: 1, retain, dup: false }, () => {}),
    async close() {
      cut();
      await new Promise<void>(done => broker.close(done));
    },
  };
  return own;
}
