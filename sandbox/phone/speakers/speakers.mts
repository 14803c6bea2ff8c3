/** The simulated Bluetooth speakers, and their options for tests. */
import type { BluetoothModule } from '../bluetoothModules.mts';
import { createFrameSpeaker, type FrameSpeakerOptions } from './frameSpeaker.mts';
import { createJsonSpeaker } from './jsonSpeaker.mts';

export interface SpeakerOptions extends FrameSpeakerOptions {
  /** The largest MTU that the JSON speaker accepts. */
  mtu: number;
  /** The characteristic that sends the JSON speaker's notifications. */
  notifies: 'a7f3' | 'a7f4';
  /** How many tracks the JSON speaker has. */
  tracks: number;
}

export const defaultSpeakerOptions: SpeakerOptions = {
  token: 'right',
  version: true,
  endFrame: true,
  mtu: 512,
  notifies: 'a7f3',
  tracks: 45,
};

export const createSpeakers = (getOptions: () => SpeakerOptions): BluetoothModule[] => [
  {
    id: 'A4:C1:38:00:F3:08',
    name: 'Velmorax-App-08',
    rssi: -63,
    service: 'ae00',
    firmware: createFrameSpeaker('V121', getOptions),
  },
  {
    id: 'A4:C1:38:00:F3:12',
    name: 'Velmorax-App-12',
    rssi: -55,
    service: 'ae00',
    firmware: createFrameSpeaker('V122', getOptions),
  },
  {
    id: 'A4:C1:38:00:F3:26',
    name: 'Velmorax-App-26',
    rssi: -67,
    service: 'a7f0',
    firmware: createJsonSpeaker(() => getOptions().tracks),
    get mtu() {
      return getOptions().mtu;
    },
    get notifies() {
      return getOptions().notifies;
    },
  },
];
