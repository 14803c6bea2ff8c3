/** UDP datagrams on the local network. */
import { Platform } from 'react-native';

import PhoneNet from '../../../modules/phone-net';
import { fromBase64, toBase64 } from '../base64';
import type { Lan } from './lan';
import { NetInfo } from './netInfo';

export const lan = {
  async getAddress() {
    const state = await NetInfo.fetch('wifi');
    // An address counts only while the Wi-Fi is connected; in any other state the result is
    // `null`.
    return state.type === 'wifi' && state.isConnected ? state.details.ipAddress : null;
  },
  systemChoosesPort: Platform.OS === 'ios',
  async open(address, wantedPort, onDatagram, onLost?) {
    const { socket, port } = await PhoneNet.open(wantedPort, address);
    // Both events arrive for every open socket of the module, so each listener compares the
    // socket's id before it reacts.
    const subscriptions = [
      PhoneNet.addListener('onDatagram', datagram => {
        if (datagram.socket === socket) onDatagram(fromBase64(datagram.base64), datagram.host);
      }),
      PhoneNet.addListener('onLost', lostSocket => {
        if (lostSocket.socket !== socket) return;
        // Removes both listeners before `onLost` runs, so the callback can open a new socket while
        // nothing of the old one still listens. `stopListening` is assigned below, but in the same
        // synchronous run as the subscriptions.
        stopListening();
        onLost?.();
      }),
    ];
    const stopListening = () => subscriptions.forEach(subscription => subscription.remove());
    return {
      port,
      send: (host, remotePort, bytes) => PhoneNet.send(socket, host, remotePort, toBase64(bytes)),
      sendBurst: (host, remotePort, lengths, gapMs) => PhoneNet.burst(socket, host, remotePort, lengths, gapMs),
      close() {
        // Listening ends first, so closing the socket on purpose can't reach `onLost`.
        stopListening();
        PhoneNet.close(socket);
      },
    };
  },
} satisfies Lan;
