/**
 * The messages between the browser version of the app and the sandbox, which simulates the phone. Each message is a
 * JSON text on the WebSocket "/phone": `{id, call, args}` is a call, `{id, result}` or `{id, error}` is its answer, and
 * `{event, data}` is an event. Bytes are sent as Base64 text.
 *
 * This file contains only types, because the sandbox must not import any code of the app.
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

/** A payment order from the back end, in WeChat's format. */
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

/**
 * How the phone joins a module's hotspot. `android` joins when the app asks. On `oldAndroid` (before Android 10), the
 * user has to join in the system settings. `iphone` joins when the app asks, and needs no binding.
 */
export type HotspotFlow = 'android' | 'oldAndroid' | 'iphone';

/** Why an "http.request" failed. Never includes the URL, which may contain a password. */
export type HttpFailure = 'network' | 'timeout';

/** The calls, as `[arguments, result]`. All timeouts are in ms. */
export interface PhoneCalls {
  /**
   * Resolves when the state is known. An iPhone first waits for the user's answer whether the app may use Bluetooth.
   */
  'ble.state': [Record<string, never>, BleState];
  /** Starts the phone's only scan. Every advertisement that it receives is a "ble.seen" event. */
  'ble.scan': [Record<string, never>, null];
  'ble.stopScan': [Record<string, never>, null];
  /** Resolves to the negotiated MTU once the device is connected. Without `timeout`, that may take forever. */
  'ble.connect': [{ id: string; mtu?: number; timeout?: number }, { mtu: number }];
  'ble.disconnect': [{ id: string }, null];
  'ble.isConnected': [{ id: string }, boolean];
  'ble.discover': [{ id: string }, BleCharacteristic[]];
  'ble.read': [{ id: string; service: string; characteristic: string }, string];
  'ble.write': [{ id: string; service: string; characteristic: string; value: string; response: boolean }, null];
  /** Turns notifications on or off. Their values arrive as "ble.value" events. */
  'ble.notify': [{ id: string; service: string; characteristic: string; on: boolean }, null];

  /** Port 0 binds any free port. Datagrams arrive as "lan.datagram" events. */
  'lan.open': [{ port: number }, { socket: number; port: number }];
  'lan.send': [{ socket: number; host: string; port: number; value: string }, null];
  /** Sends datagrams of these lengths, `gapMs` apart, and resolves after the last one. Can't be canceled. */
  'lan.burst': [{ socket: number; host: string; port: number; lengths: number[]; gapMs: number }, null];
  'lan.close': [{ socket: number }, null];
  'lan.address': [Record<string, never>, string | null];

  /**
   * Sends an HTTP request to a device on the phone's network, to a module on its own hotspot, or to the manufacturer's
   * site. Resolves for any status code. Without a response, the error message is an `HttpFailure`. Without `timeout`,
   * it may wait forever.
   */
  'http.request': [
    { method: 'GET' | 'POST'; url: string; headers?: Record<string, string>; body?: string; timeout?: number },
    { status: number; body: string },
  ];

  /**
   * `ssid` is `null` without Wi-Fi, without the location permission, and while the system hides the name. An iPhone
   * never reports the band.
   */
  'wifi.current': [Record<string, never>, { ssid: string | null; band: '2.4' | '5' | null }];
  'wifi.hotspotFlow': [Record<string, never>, HotspotFlow];
  /**
   * This call and the next two behave like `join`, `bindToWifi` and `leave` of the native module `PhoneNet`. On
   * Android, a join also sends the app's traffic to the joined network, and each of the three calls cancels the one
   * before. So binding after a join leaves the joined network. A hotspot that the user joined in the system settings
   * stays connected, but the app reaches it only while bound.
   */
  'wifi.join': [{ ssid: string; password: string | null }, null];
  'wifi.bind': [Record<string, never>, null];
  'wifi.leave': [Record<string, never>, null];
  /** Opens the phone's settings for Wi-Fi and Bluetooth. Doesn't wait until the user returns. */
  'wifi.openSettings': [Record<string, never>, null];

  /** Whether the app can get the phone's position. False without the permission or while location services are off. */
  'position.available': [Record<string, never>, boolean];
  /** Keeps the display on, or allows the phone again to turn it off. */
  'display.keepOn': [{ on: boolean }, null];
  'clipboard.set': [{ text: string }, null];
  /** Turns the code scanner and its light on or off. Scanned codes arrive as "camera.code" events. */
  'camera.read': [{ on: boolean; torch?: boolean }, null];

  'permission.ask': [{ names: PermissionName[] }, PermissionAnswer[]];
  /** Opens a link in another app, or the app's page in the system settings ("app-settings:"). */
  'link.open': [{ url: string }, null];

  /** Fails with WeChat's error message. */
  'wechat.register': [{ appId: string; universalLink: string }, null];
  'wechat.isInstalled': [Record<string, never>, boolean];
  /** Resolves to the authorization code. Fails with WeChat's error message, or with an empty text. */
  'wechat.authorise': [{ scope: string; state: string }, string];
  /**
   * `errCode` is 0 for a paid order, -2 if the user canceled, and -1 if WeChat doesn't know the order. Fails with
   * WeChat's error message.
   */
  'wechat.pay': [PaymentRequest, { errCode: number }];

  /** False while the sandbox simulates a phone without the ad network's native module. */
  'ads.isAvailable': [Record<string, never>, boolean];
  'ads.init': [{ appId: string; debug: boolean }, boolean];
  /** Shows a splash ad. An "ads.event" reports when it has closed. */
  'ads.splash': [{ codeId: string }, boolean];
  /** Shows a rewarded video. An "ads.event" reports the reward. */
  'ads.reward': [{ codeId: string; userId: string; extra: string }, boolean];
}

export interface PhoneEvents {
  'ble.state': BleState;
  'ble.seen': BlePeripheral;
  /** `error` is the phone's reason for a lost connection. It is missing if the app itself disconnected. */
  'ble.disconnected': { id: string; error?: string };
  'ble.value': { id: string; service: string; characteristic: string; value: string };
  'lan.datagram': { socket: number; host: string; port: number; value: string };
  /** Repeats for as long as the code is in view. */
  'camera.code': { type: string; data: string };
  /** The app went to the background or returned from it. */
  'app.state': 'active' | 'background';
  /** An event of the ad network's native module, under the module's own event name. */
  'ads.event': { name: string; data: unknown };
}
