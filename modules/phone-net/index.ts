import { type NativeModule, requireNativeModule } from 'expo';

export interface Datagram {
  socket: number;
  host: string;
  port: number;
  base64: string;
}

type Events = {
  onDatagram: (datagram: Datagram) => void;
  /** The system has taken the socket, as iOS does from an app that sleeps. */
  onLost: (lost: { socket: number }) => void;
};

declare class PhoneNet extends NativeModule<Events> {
  /** Port 0 takes any free one. An address binds the socket to that one of the phone's; only without one are broadcasts heard. */
  open(port: number, address: string | null): Promise<{ socket: number; port: number }>;
  send(socket: number, host: string, port: number, base64: string): Promise<void>;
  /** Sends packets of these lengths in turn: the slow part of SmartConfig, which codes data in lengths. Fails once the socket closes. */
  burst(socket: number, host: string, port: number, lengths: number[], gapMs: number): Promise<void>;
  close(socket: number): void;
  /** Joins the network and sends all traffic there until `leave`. */
  join(ssid: string, password: string | null): Promise<void>;
  bindToWifi(): Promise<void>;
  leave(): Promise<void>;
}

export default requireNativeModule<PhoneNet>('PhoneNet');
