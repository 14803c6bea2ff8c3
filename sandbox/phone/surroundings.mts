/** The Bluetooth modules near the phone: how they call themselves, what they offer and what is inside. */
import { read } from '../devices/reader.mts';
import { speak, type Build } from './firmware.mts';
import { powerSupply } from './powerSupply.mts';
import { frameSpeaker, jsonSpeaker } from './speakers.mts';

/** The characteristics of each service: one is written and read, one notifies. */
export const services = {
  ae00: { written: 'ae10', notifies: 'ae04' },
  a7f0: { written: 'a7f1', notifies: 'a7f3' },
  a8f0: { written: 'a8f1', notifies: 'a8f3' },
};

export interface Module {
  /** Its Bluetooth address. */
  id: string;
  name: string | null;
  rssi: number;
  service?: keyof typeof services;
  build: Build;
}

const silent: Build = () => ({ hear: () => {} });

/** Not on any Wi-Fi yet: it tells what it is and takes a network, or refuses it. */
const newcomer =
  (takes: () => boolean): Build =>
  say => {
    const tell = speak(say);
    return {
      hear(bytes) {
        const method = read(bytes.toString())?.['method'];
        if (method === 'prdt') tell({ method, MAC: 'A4:C1:38:00:F0:5C', model: ['VR-01'] });
        if (method === 'wificfg') tell({ method, recv: takes() ? 1 : 0 });
      },
    };
  };

/** In the order in which a scan meets them. */
export const surroundings = (takesWifi: () => boolean): Module[] => [
  { id: 'A4:C1:38:00:F1:41', name: 'velmorax-3f', rssi: -52, service: 'a8f0', build: powerSupply('A4:C1:38:00:F1:3F') },
  { id: 'A4:C1:38:00:F0:5E', name: 'velmorax-5c', rssi: -58, service: 'a7f0', build: newcomer(takesWifi) },
  { id: 'A4:C1:38:00:F2:44', name: 'velmorax-42', rssi: -71, service: 'a8f0', build: powerSupply('A4:C1:38:00:F2:42') },
  { id: 'A4:C1:38:00:F3:08', name: 'Velmorax-App-08', rssi: -63, service: 'ae00', build: frameSpeaker },
  { id: 'A4:C1:38:00:F3:26', name: 'Velmorax-App-26', rssi: -67, service: 'a7f0', build: jsonSpeaker },
  { id: '5C:F3:70:8A:11:02', name: 'Living room TV', rssi: -80, build: silent },
  { id: '5C:F3:70:8A:11:03', name: null, rssi: -88, build: silent },
];
