/**
 * What the browser form of the app and the sandbox, which plays the phone, say to each other over the socket "/phone".
 * Declarations only. Each message is one JSON text: {id, call, args} asks, {id, result} or {id, error} answers once,
 * {event, data} tells. Bytes travel as Base64 text.
 */

export interface BlePeripheral {
  id: string;
  name: string | null;
  localName: string | null;
  rssi: number;
}

export interface BleCharacteristic {
  service: string;
  uuid: string;
  isReadable: boolean;
  isWritableWithResponse: boolean;
  isWritableWithoutResponse: boolean;
  isNotifiable: boolean;
}

/** An order of the back end, as WeChat takes it. */
export interface PaymentRequest {
  partnerId: string;
  prepayId: string;
  nonceStr: string;
  timeStamp: string;
  package: string;
  sign: string;
}

export type BleState = 'PoweredOn' | 'PoweredOff' | 'Unauthorized' | 'Unsupported';
export type PermissionName = 'bluetooth' | 'location' | 'camera' | 'photos' | 'nearbyWifi';
export type PermissionAnswer = 'granted' | 'denied' | 'never_ask_again';

/** A current Android joins a hotspot when asked; an old one leaves that to the user; an iPhone joins and binds nothing. */
export type HotspotFlow = 'android' | 'oldAndroid' | 'iphone';

/** All that a failed "http.request" says: never the address, which may hold a password. */
export type HttpFailure = 'network' | 'timeout';

/** call: [arguments, result] */
export interface PhoneCalls {
  'ble.state': [Record<string, never>, BleState];
  /** Starts the one scan of the phone; sightings come as "ble.seen", one event a sighting. */
  'ble.scan': [Record<string, never>, null];
  'ble.stopScan': [Record<string, never>, null];
  /** Answers when the link stands; without a time-out it may take for ever. Gives the MTU agreed. */
  'ble.connect': [{ id: string; mtu?: number; timeout?: number }, { mtu: number }];
  'ble.disconnect': [{ id: string }, null];
  'ble.isConnected': [{ id: string }, boolean];
  'ble.discover': [{ id: string }, BleCharacteristic[]];
  'ble.read': [{ id: string; service: string; characteristic: string }, string];
  'ble.write': [{ id: string; service: string; characteristic: string; value: string; response: boolean }, null];
  /** Values come as "ble.value" until switched off. */
  'ble.notify': [{ id: string; service: string; characteristic: string; on: boolean }, null];

  /** Port 0 takes any free one. Datagrams come as "lan.datagram". */
  'lan.open': [{ port: number }, { socket: number; port: number }];
  'lan.send': [{ socket: number; host: string; port: number; value: string }, null];
  /** Sends datagrams of these lengths, `gapMs` apart, and answers after the last. It cannot be called off. */
  'lan.burst': [{ socket: number; host: string; port: number; lengths: number[]; gapMs: number }, null];
  'lan.close': [{ socket: number }, null];
  'lan.address': [Record<string, never>, string | null];

  /**
   * Plain HTTP from the phone: to a device on its network, to a module on its own hotspot, or to the maker's site. Any
   * status is an answer; without one the call fails with an `HttpFailure`. Without a time-out it may take for ever.
   */
  'http.request': [
    { method: 'GET' | 'POST'; url: string; headers?: Record<string, string>; body?: string; timeout?: number },
    { status: number; body: string },
  ];

  /** The name is null off Wi-Fi, without the location permission and while the system hides it. An iPhone tells no band. */
  'wifi.current': [Record<string, never>, { ssid: string | null; band: '2.4' | '5' | null }];
  'wifi.hotspotFlow': [Record<string, never>, HotspotFlow];
  /**
   * These three are `join`, `bindToWifi` and `leave` of the native module, with its manners. On Android a join also binds
   * the app's traffic, and each of the three first gives up the request before it: so binding after a join, like leaving,
   * drops the joined network. A hotspot that the user joined by hand stays, and is reached only while bound.
   */
  'wifi.join': [{ ssid: string; password: string | null }, null];
  'wifi.bind': [Record<string, never>, null];
  'wifi.leave': [Record<string, never>, null];
  /** Opens the phone's page for Wi-Fi and Bluetooth, and answers at once. */
  'wifi.openSettings': [Record<string, never>, null];

  /** Whether the phone gives its position: false without the permission or with the service off. */
  'position.available': [Record<string, never>, boolean];
  'clipboard.set': [{ text: string }, null];
  /** Switches the code reader and its lamp. While it is on and permitted, "camera.code" tells what it sees. */
  'camera.read': [{ on: boolean; torch?: boolean }, null];

  'permission.ask': [{ names: PermissionName[] }, PermissionAnswer[]];
  /** The phone's own pages and other apps: a link, or the app's page in the settings ("app-settings:"). */
  'link.open': [{ url: string }, null];

  /** Fails with WeChat's own words. */
  'wechat.register': [{ appId: string; universalLink: string }, null];
  'wechat.isInstalled': [Record<string, never>, boolean];
  /** The authorisation code; fails with WeChat's own words, or with an empty text. */
  'wechat.authorise': [{ scope: string; state: string }, string];
  /** `errCode` 0: paid; -2: the user cancelled; -1: the order is not known. Fails with WeChat's own words. */
  'wechat.pay': [PaymentRequest, { errCode: number }];

  /** False while the sandbox plays a phone without the ad network's module. */
  'ads.isAvailable': [Record<string, never>, boolean];
  'ads.init': [{ appId: string; debug: boolean }, boolean];
  /** Shows a splash ad; "ads.event" tells when it has gone. */
  'ads.splash': [{ codeId: string }, boolean];
  /** Shows a rewarded video; "ads.event" tells of the reward. */
  'ads.reward': [{ codeId: string; userId: string; extra: string }, boolean];
}

export interface PhoneEvents {
  'ble.state': BleState;
  'ble.seen': BlePeripheral;
  /** Carries the phone's words when the link was lost, none when the app itself ended it. */
  'ble.disconnected': { id: string; error?: string };
  'ble.value': { id: string; service: string; characteristic: string; value: string };
  'lan.datagram': { socket: number; host: string; port: number; value: string };
  /** Comes again and again for as long as the code is in view. */
  'camera.code': { type: string; data: string };
  /** The app goes to the background or comes back. */
  'app.state': 'active' | 'background';
  /** What the ad network's module tells, under its own event names. */
  'ads.event': { name: string; data: unknown };
}
