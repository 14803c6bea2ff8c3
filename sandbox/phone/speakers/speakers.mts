/** The speakers near the phone, and what a control can change about them. */
import type { BluetoothModule } from '../surroundings.mts';
import { createFrameSpeaker, type FrameQuirks } from './frameSpeaker.mts';
import { createJsonSpeaker } from './jsonSpeaker.mts';

export interface SpeakerQuirks extends FrameQuirks {
  /** Of the JSON speaker: the largest MTU that it agrees to, where it notifies, and how many tracks it has. */
  mtu: number;
  notifies: 'a7f3' | 'a7f4';
  tracks: number;
}

export const workingSpeakers: SpeakerQuirks = {
  token: 'right',
  version: true,
  endFrame: true,
  mtu: 512,
  notifies: 'a7f3',
  tracks: 45,
};

export const createSpeakers = (quirks: () => SpeakerQuirks): BluetoothModule[] => [
  {
    id: 'A4:C1:38:00:F3:08',
    name: 'Velmorax-App-08',
    rssi: -63,
    service: 'ae00',
    firmware: createFrameSpeaker('V121', quirks),
  },
  {
    id: 'A4:C1:38:00:F3:12',
    name: 'Velmorax-App-12',
    rssi: -55,
    service: 'ae00',
    firmware: createFrameSpeaker('V122', quirks),
  },
  {
    id: 'A4:C1:38:00:F3:26',
    name: 'Velmorax-App-26',
    rssi: -67,
    service: 'a7f0',
    firmware: createJsonSpeaker(() => quirks().tracks),
    get mtu() {
      return quirks().mtu;
    },
    get notifies() {
      return quirks().notifies;
    },
  },
];
