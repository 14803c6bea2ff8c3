import { type NativeModule, requireNativeModule } from 'expo';

export interface Datagram {
  socket: number;
  host: string;
  port: number;
  base64: string;
}

type Events = {
  onDatagram: (datagram: Datagram) => void;
  /** The system has closed the socket. iOS does this while the app is in the background. */
  onLost: (lost: { socket: number }) => void;
};

declare class PhoneNet extends NativeModule<Events> {
  /**
   * Binds a UDP socket. Port 0 binds any free port. With an address, which must be one of the phone's own, the socket
   * doesn't receive broadcasts. On Android, it then only sends over the network with this address, and can't send any
   * more after the phone has left this network. Without an address, the socket sends over the Wi-Fi.
   */
  open(port: number, address: string | null): Promise<{ socket: number; port: number }>;
  send(socket: number, host: string, port: number, base64: string): Promise<void>;
  /**
   * Sends one packet of each length, `gapMs` apart. SmartConfig transfers data in the lengths of packets. Fails if the
   * socket is closed meanwhile.
   */
  burst(socket: number, host: string, port: number, lengths: number[], gapMs: number): Promise<void>;
  close(socket: number): void;
  /** Joins a Wi-Fi network and, on Android, sends all traffic there until `leave`. */
  join(ssid: string, password: string | null): Promise<void>;
  /** On Android, sends all traffic over the current Wi-Fi until `leave`, even if it has no internet access. */
  bindToWifi(): Promise<void>;
  /** Ends `bindToWifi`, and leaves the network that `join` joined. */
  leave(): Promise<void>;
}

export default requireNativeModule<PhoneNet>('PhoneNet');
