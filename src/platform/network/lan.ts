/** UDP datagrams on the local network. In a browser, the sandbox simulates the network. */
import { fromBase64, toBase64 } from '../base64';
import { callSimulatedPhone, onPhoneEvent } from '../callSimulatedPhone';

export interface LanSocket {
  /** The port that the socket is bound to. */
  port: number;
  send(host: string, port: number, bytes: Uint8Array): Promise<unknown>;
  /** Sends datagrams of these lengths, `gapMs` apart, and resolves after the last one. Can't be canceled. */
  sendBurst(host: string, port: number, lengths: number[], gapMs: number): Promise<unknown>;
  close(): void;
}

export interface Lan {
  /** The phone's IPv4 address. `null` while the phone isn't connected to a local network. */
  getAddress(): Promise<string | null>;
  /** On an iPhone, some screens let the system choose the port. */
  readonly systemChoosesPort: boolean;
  /**
   * Without an address, the socket listens on all addresses of the phone. Port 0 binds any free port. `onLost` runs
   * when the system has closed the socket, as iOS does to apps in the background.
   */
  open(
    address: string | null,
    port: number,
    onDatagram: (bytes: Uint8Array, host: string) => void,
    onLost?: () => void,
  ): Promise<LanSocket>;
}

export const lan = {
  getAddress: () => callSimulatedPhone('lan.address', {}),
  systemChoosesPort: false,
  async open(_address, wantedPort, onDatagram, _onLost?) {
    const { socket, port } = await callSimulatedPhone('lan.open', { port: wantedPort });
    const stopListening = onPhoneEvent('lan.datagram', datagram => {
      if (datagram.socket === socket) onDatagram(fromBase64(datagram.value), datagram.host);
    });
    return {
      port,
      send: (host, remotePort, bytes) =>
        callSimulatedPhone('lan.send', { socket, host, port: remotePort, value: toBase64(bytes) }),
      sendBurst: (host, remotePort, lengths, gapMs) =>
        callSimulatedPhone('lan.burst', { socket, host, port: remotePort, lengths, gapMs }),
      close() {
        stopListening();
        callSimulatedPhone('lan.close', { socket }).catch(() => undefined);
      },
    };
  },
} satisfies Lan;
