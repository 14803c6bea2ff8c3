/**
 * Events between screens that don't import each other. The type of each event is that of its payload, and `void` means
 * that there is no payload. Most Chinese names begin with `ref` (refresh) and name the data to reload.
 */
export interface AppEvents {
  USER_LOGIN_SUCCESS: void;
  USER_LOGOUT: void;
  /** "MQTT reconnected": the broker is connected. Screens subscribe and query again. */
  mqttChongLian: void;
  /**
   * The phone's network has changed, or the app is in the foreground again, so connections may be broken without having
   * closed. The connection to the broker has been checked before this event.
   */
  lineInDoubt: void;
  /**
   * A device hasn't replied to a command in time. The screen that sent the command queries the device's status again.
   * The payload is the key of this screen's route.
   */
  unanswered: string;
  /** A command was lost, so there won't be a reply. The payload is the key of the route of the screen that sent it. */
  orderLost: string;
  /** The user has tapped a switch. The payload is the key of the screen's route. */
  turned: string;
  /** "Refresh whether the device is online": a subpage has closed. The device's screen subscribes again. */
  refSheBeiZaiXian: void;
  /** Reload the device list, with its categories. */
  refSheBeiFenLei: void;
  /** A category was deleted. The device list reloads and shows the first category. */
  refSheBeiFenLeiShanChuFenLei: void;
  /** Reload the categories of the device list. The selected category stays. */
  refGetSheBeiFenLei: void;
  /** Reload the list on the screen that manages categories. */
  refFenLeiGuanLi: void;
  /** The back end has saved a new name for a device or a channel. */
  renamed: { businessId: string; nickName: string };
  /** The account has a new phone number or e-mail address (`phone`, with the dial code), or is bound to WeChat. */
  accountChanged: { phone?: string; wxOpenId?: string };
  /** "Add device": the button in the middle of the tab bar was tapped. */
  tianJiaSheBei: void;
  /** Query the status of a relay. The payload is its MAC address. */
  findnowstatus: string;
  /** Reload the number of timers that a device's screen shows. */
  refDingShiGeShuList: void;
  /** Reload the number of delays that a device's screen shows. */
  refYanShiGeShuList: void;
  /** Reload a device's loop. */
  refSheBeiXunHuan: void;
  /** Reload the accounts that a device is shared with, on the device's screen. */
  refSheBeiFenXiangToRen: void;
  /** Reload the accounts that a device is shared with, on the screen that lists them. */
  getSheBeiFenXiangToRen: void;
  /** Reload the list of timers. */
  refDingShiList: void;
  /** Reload the list of delays. */
  refYanShiShiList: void;
  /** Reload a thermostat's list of slots. */
  refFenDuanWenKong: void;
  /** The settings page of a thermostat has closed. The thermostat's screen loads its chart again. */
  refWenDuParam: void;
  /** A power supply's settings have closed. Its screen queries the values again. */
  refDianYuanParam: void;
  /** A subpage of a multi-channel controller has closed. The controller's screen subscribes again. */
  refDuoLuGaiLanParam: void;
  /** A subpage of the list of slaves has closed. The list subscribes again. */
  refChuMoPingLieBiao: void;
  /** A subpage of a two-channel PWM generator has closed. */
  refShuangLuPWMListener: void;
  /** A subpage of a single-channel PWM generator has closed. */
  refDanLuPWMListener: void;
  /** The user has bought or earned credits. Reload their number. */
  refGouMaiPinCi: void;
  /** Reload the photos of a weather clock. */
  refImageList: void;
  /**
   * The user has chosen the repetition or the ringtone of a weather clock's alarm. The payload is the changed alarm.
   */
  refAlarmChongFu: unknown;
  /** A time clock's alarm editor has closed. The list of alarms subscribes again. */
  refNaoZhongLieBiao: void;
  /** Reload a weather clock's focus timers. */
  getTomatoInfo: void;
  /** Reload the list of sub-accounts. */
  refzizhanghao: void;
  /** "Agree to the privacy policy": the page has closed. The payload says whether its checkbox was checked. */
  tongYiYinSi: boolean;
  /** A device was added. The screens that led to this step close themselves. */
  goBackTwo: void;
  /**
   * The form for the Wi-Fi settings has closed. The Bluetooth search, which has opened the form, disconnects from the
   * device.
   */
  disconnectMvlBle: void;
}

export type EventName = keyof AppEvents;
type Payload<E extends EventName> = AppEvents[E] extends void ? [] : [payload: AppEvents[E]];
export interface Subscription {
  remove(): void;
}

const listeners = new Map<EventName, Set<(payload?: unknown) => unknown>>();

/**
 * Calls all listeners synchronously, in the order in which they were added, and returns their results. If a listener
 * throws, the error is logged and the others are still called.
 */
export function emit<E extends EventName>(name: E, ...payload: Payload<E>): unknown[] {
  // A copy, because a listener may add or remove listeners.
  return Array.from(listeners.get(name) ?? []).map(listener => {
    try {
      return listener(payload[0]);
    } catch (error) {
      console.error(`event ${name}`, error);
      return undefined;
    }
  });
}

export function addListener<E extends EventName>(name: E, listener: (...payload: Payload<E>) => unknown): Subscription {
  // A new function for each subscription, because the set would otherwise keep a listener only once.
  const ownListener = (payload?: unknown) => (listener as (payload?: unknown) => unknown)(payload);
  const eventListeners = listeners.get(name) ?? new Set();
  listeners.set(name, eventListeners);
  eventListeners.add(ownListener);
  return { remove: () => void eventListeners.delete(ownListener) };
}

/** Makes the device list load its categories and devices again. */
export const reloadDeviceList = (): void => void emit('refSheBeiFenLei');
