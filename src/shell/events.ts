/** What screens tell each other without knowing each other: one emitter, every event named here with what it carries. */
export interface AppEvents {
  USER_LOGIN_SUCCESS: void;
  USER_LOGOUT: void;
  /** The broker is connected again: subscribe again. */
  mqttChongLian: void;
  /** Another network, or the phone was put away: what the links know of it may be old. The broker's has been looked at. */
  lineInDoubt: void;
  /** On the screen with this key a cover or a switch has waited in vain for its device: the line asks how things stand. */
  unanswered: string;
  /** An order of the screen with this key never left, or its line died before the broker had it: nobody waits for an answer. */
  orderLost: string;
  /** The key of a screen on which a switch was turned. */
  turned: string;
  /** A screen above has closed: the device screen below subscribes again. */
  refSheBeiZaiXian: void;
  /** The device list reloads. */
  refSheBeiFenLei: void;
  /** A category was deleted: the device list starts from the first one. */
  refSheBeiFenLeiShanChuFenLei: void;
  /** The device list reloads its categories and stays where it is. */
  refGetSheBeiFenLei: void;
  refFenLeiGuanLi: void;
  /** The back end has taken a new name of a device or of a channel. */
  renamed: { businessId: string; nickName: string };
  /** The raised add button was tapped. */
  tianJiaSheBei: void;
  /** Ask this relay (MAC) for its status again. */
  findnowstatus: string;
  refDingShiGeShuList: void;
  refYanShiGeShuList: void;
  refSheBeiXunHuan: void;
  refSheBeiFenXiangToRen: void;
  getSheBeiFenXiangToRen: void;
  refDingShiList: void;
  refYanShiShiList: void;
  refFenDuanWenKong: void;
  refWenDuParam: void;
  refDianYuanParam: void;
  refDuoLuGaiLanParam: void;
  refChuMoPingLieBiao: void;
  refShuangLuPWMListener: void;
  refDanLuPWMListener: void;
  refGouMaiPinCi: void;
  refImageList: void;
  refAlarmChongFu: unknown;
  refNaoZhongLieBiao: void;
  getTomatoInfo: void;
  refzizhanghao: void;
  /** A legal page has closed, with its tick. */
  tongYiYinSi: boolean;
  /** A device has been added: the screens that led there close. */
  goBackTwo: void;
  /** The Wi-Fi form above the Bluetooth search has closed. */
  disconnectMvlBle: void;
}

export type EventName = keyof AppEvents;
type Payload<E extends EventName> = AppEvents[E] extends void ? [] : [payload: AppEvents[E]];
export interface Subscription {
  remove(): void;
}

const listeners = new Map<EventName, Set<(payload?: unknown) => unknown>>();

/** Calls every listener at once, in the order in which they came, and gives what they give. None that throws stops the next. */
export function emit<E extends EventName>(name: E, ...payload: Payload<E>): unknown[] {
  // A copy: a listener may come or go while the others are told.
  return Array.from(listeners.get(name) ?? []).map(listener => {
    try {
      return listener(payload[0]);
    } catch (error) {
      return console.error(`event ${name}`, error);
    }
  });
}

export function addListener<E extends EventName>(name: E, listener: (...payload: Payload<E>) => unknown): Subscription {
  // A function of its own for each subscription, so that the same listener can stand here twice.
  const ownListener = (payload?: unknown) => (listener as (payload?: unknown) => unknown)(payload);
  let eventListeners = listeners.get(name);
  if (!eventListeners) listeners.set(name, (eventListeners = new Set()));
  eventListeners.add(ownListener);
  return { remove: () => void eventListeners.delete(ownListener) };
}
