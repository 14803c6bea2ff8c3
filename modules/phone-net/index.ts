import { type NativeModule, requireNativeModule } from 'expo';

export interface Datagram {
  socket: number;
  host: string;
  port: number;
  base64: string;
}

declare class PhoneNet extends NativeModule<{ onDatagram: (d: Datagram) => void }> {
  /** Port 0 takes any free one; an address binds the socket to that one of the phone's. */
  open(port: number, address: string | null): Promise<{ socket: number; port: number }>;
  send(socket: number, host: string, port: number, base64: string): Promise<void>;
  /** Sends packets of these lengths in turn: the slow part of SmartConfig, which codes data in lengths. */
  burst(socket: number, host: string, port: number, lengths: number[], gapMs: number): Promise<void>;
  close(socket: number): void;
  /** Joins the network and sends all traffic there until `leave`. */
  join(ssid: string, password: string | null): Promise<void>;
  bindToWifi(): Promise<void>;
  leave(): Promise<void>;
}

export default requireNativeModule<PhoneNet>('PhoneNet');
