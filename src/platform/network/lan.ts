/** Datagrams on the local network; in a browser the sandbox plays the network. */
import { fromBase64, toBase64 } from '../base64';
import { askPhone, onPhoneEvent } from '../askPhone';

export interface LanSocket {
  /** The one really bound. */
  port: number;
  send(host: string, port: number, bytes: Uint8Array): Promise<unknown>;
  /** Sends datagrams of these lengths, `gapMs` apart, and is done after the last. It cannot be called off. */
  burst(host: string, port: number, lengths: number[], gapMs: number): Promise<unknown>;
  close(): void;
}

export interface Lan {
  /** The phone's IPv4 address; null while it is on no local network. */
  address(): Promise<string | null>;
  /** Iphones give some screens a port of their own choice. */
  readonly systemChoosesPort: boolean;
  /**
   * Without an address it listens on all; port 0 takes any free one. `lost`: the system has taken the socket, which is
   * closed then.
   */
  open(
    address: string | null,
    port: number,
    onDatagram: (bytes: Uint8Array, host: string) => void,
    onLost?: () => void,
  ): Promise<LanSocket>;
}

export const lan = {
  address: () => askPhone('lan.address', {}),
  systemChoosesPort: false,
  async open(_address, wantedPort, onDatagram, _onLost?) {
    const { socket, port } = await askPhone('lan.open', { port: wantedPort });
    const stopListening = onPhoneEvent('lan.datagram', datagram => {
      if (datagram.socket === socket) onDatagram(fromBase64(datagram.value), datagram.host);
    });
    return {
      port,
      send: (host, remotePort, bytes) =>
        askPhone('lan.send', { socket, host, port: remotePort, value: toBase64(bytes) }),
      burst: (host, remotePort, lengths, gapMs) =>
        askPhone('lan.burst', { socket, host, port: remotePort, lengths, gapMs }),
      close() {
        stopListening();
        askPhone('lan.close', { socket }).catch(() => undefined);
      },
    };
  },
} satisfies Lan;
