/** Datagrams on the local network. */
import { Platform } from 'react-native';

import PhoneNet from '../../../modules/phone-net';
import { fromBase64, toBase64 } from '../base64';
import type { Lan } from './lan';
import { NetInfo } from './netInfo';

export const lan = {
  async address() {
    const state = await NetInfo.fetch('wifi');
    return state.type === 'wifi' && state.isConnected ? state.details.ipAddress : null;
  },
  choosesPort: Platform.OS === 'ios',
  async open(address, wanted, heard, lost?) {
    const { socket, port } = await PhoneNet.open(wanted, address);
    const subscriptions = [
      PhoneNet.addListener('onDatagram', datagram => {
        if (datagram.socket === socket) heard(fromBase64(datagram.base64), datagram.host);
      }),
      PhoneNet.addListener('onLost', dead => {
        if (dead.socket !== socket) return;
        stopListening();
        lost?.();
      }),
    ];
    const stopListening = () => subscriptions.forEach(subscription => subscription.remove());
    return {
      port,
      send: (host, to, bytes) => PhoneNet.send(socket, host, to, toBase64(bytes)),
      burst: (host, to, lengths, gapMs) => PhoneNet.burst(socket, host, to, lengths, gapMs),
      close() {
        stopListening();
        PhoneNet.close(socket);
      },
    };
  },
} satisfies Lan;
