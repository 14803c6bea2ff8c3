/**
 * What the listed devices last said. It lives beside the screen and as long as the app: reports only write into it, and
 * the tiles that are to be seen are told of their changes together, at the next `draw`.
 */
import { observable, runInAction } from 'mobx';

import { DateUtils } from '../../shell/dates';
import { mqttClient } from '../../shell/links/mqtt';
import { isPlain, type Message } from '../../shell/links/mqttConnection';
import { places } from '../kit/readings/places';
import { classOf, type DeviceRecord } from '../record';

/** One device as it is drawn; another object as soon as anything has changed. */
export interface Live {
  online: boolean;
  /** Just asked: it may be there or not. */
  unknown: boolean;
  /** Whatever it last reported: a list, a record, a word, or nothing yet. */
  status: unknown;
  /** Its module can't reach the device behind it. */
  comError: boolean;
  /** The phone has seen it over Bluetooth. */
  inRange: boolean;
}

const subscriptions: readonly (readonly [topic: (mac: string) => string, qos: 0 | 1])[] = [
  [mac => `returnisonline${mac}`, 0],
  [mac => `${mac}/returnisonline`, 0],
  [mac => `returnnowstatus${mac}`, 1],
  [mac => `${mac}/returnnowstatus`, 1],
  [mac => `PowerRead${mac}`, 1],
  [mac => `PROWT${mac}`, 1],
  [mac => `ClientProducerToServer${mac}`, 1],
];

const now = () => DateUtils.getTimeStamp();
const askStatus = (mac: string) => `{method: "getStatus", mac: "${mac}", commandContent: "","time":${now()}}`;
/** Every device is asked in the words of every family, and answers its own. */
const queries: readonly (readonly [topic: string, text: (mac: string) => string])[] = [
  ['findisonline', () => '{}'],
  ['findnowstatus', askStatus],
  ['ServerProducerToClient', () => '{"method":"find"}'],
  ['APPWT', () => `{"method":"find","time":${now()}}`],
  ['PowerRefresh', mac => `{"method":"refresh", "MAC":"${mac}", "time":${now()}}`],
];

interface Report {
  MAC: string;
  isOnLine?: unknown;
  switch?: unknown;
  type?: unknown;
  params?: unknown;
  param?: unknown;
  ERR?: unknown;
  alarm?: unknown;
  method?: unknown;
}

const thermostatClasses = new Set<unknown>(['thermostatClassId', 'thermostatV2ClassId', 'thermostatV2bClassId']);

class LiveDevices {
  private readonly online = new Map<string, unknown>();
  private readonly statuses = new Map<string, unknown>();
  private readonly comErrors = new Set<string>();
  private readonly thermostats = new Set<string>();
  /** Last parts of the MACs that a Bluetooth scan has found. */
  private inRange: ReadonlyMap<string, unknown> = new Map();

  /** The online flags that tiles and filters know, a little behind while a category is being loaded. */
  private readonly shownOnline = new Map<string, unknown>();
  private readonly heldBack = new Set<string>();
  /** Online reports that changed a flag, and devices asked since the count last began. */
  private onlineChangeCount = 0;
  requestedDeviceCount = 0;

  private readonly subscribedMacs = new Set<string>();
  /** Devices that the user has just told something: their next status does not wait for the tick. */
  private readonly awaited = new Set<string>();
  private hasAnswered = false;
  private readonly changed = new Set<string>();
  private readonly drawn = new Map<string, Live>();
  private readonly watchers = new Map<string, Set<() => void>>();
  /** Counts the draws; what depends on all devices at once watches this. */
  readonly draws = observable.box(0);

  // What the screen does to the devices

  /** For a new list: nobody has listened since the last one closed. */
  start(): void {
    this.forgetReports();
    this.inRange = new Map();
  }

  /** Every device is subscribed and asked again when it is next loaded. */
  forgetSubscribed(): void {
    this.subscribedMacs.clear();
  }

  /** So that nothing of what they said before is believed. */
  forgetReports(): void {
    for (const mac of [...this.shownOnline.keys(), ...this.statuses.keys()]) this.changed.add(mac);
    for (const said of [this.online, this.shownOnline, this.heldBack, this.statuses, this.subscribedMacs]) said.clear();
  }

  /** Whoever has not answered by now is not there. */
  settle(devices: readonly DeviceRecord[]): void {
    this.requestedDeviceCount = 0;
    this.pushOnline();
    for (const { macAddress: mac } of devices) {
      if (this.shownOnline.has(mac)) continue;
      this.shownOnline.set(mac, undefined);
      this.changed.add(mac);
    }
  }

  /** Only on a connected client. */
  getIsOnLine(device: DeviceRecord): void {
    const mac = device.macAddress;
    if (this.subscribedMacs.has(mac)) return;
    if (thermostatClasses.has(classOf(device))) this.thermostats.add(mac);
    for (const [topic, qos] of subscriptions) mqttClient.subscribe(topic(mac), qos);
    this.ask(mac);
    this.subscribedMacs.add(mac);
  }

  getDuoLuParam(mac: string): void {
    mqttClient.publish(`APPWT${mac}`, `{"method":"front","time":${now()}}`, 1, false);
  }

  askStatus(mac: string): void {
    mqttClient.publish(`findnowstatus${mac}`, askStatus(mac), 1, false);
  }

  awaitAnswer(mac: string): void {
    this.awaited.add(mac);
  }

  /** Their answer to a tap was lost, or they have missed the tap. */
  askAwaited(): void {
    for (const mac of this.awaited) this.ask(mac);
  }

  private ask(mac: string): void {
    for (const [topic, text] of queries) mqttClient.publish(topic + mac, text(mac), 1, false);
  }

  // What the devices say

  /**
   * Reads a report; one that is none, or lacks what it needs, gives a line on the console. What the list shows is told in
   * strict JSON: a looser text is meant for a device's own page.
   */
  hear({ destinationName: topic, payloadString: text, retained }: Message): void {
    try {
      if (topic.includes('ClientProducerToServer')) {
        const { param } = JSON.parse(text) as Report;
        this.setStatus(topic.slice(topic.indexOf('ClientProducerToServer') + 22), param);
      }
      if (topic.includes('returnisonline')) this.setOnline(JSON.parse(text) as Report);
      if (topic.includes('returnnowstatus')) this.nowStatus(topic, text, retained);
      if (topic.includes('PowerRead')) {
        const { MAC, param, ERR } = JSON.parse(text) as Report;
        this.setStatus(MAC, param);
        if (isError(ERR)) this.comErrors.add(MAC);
        else this.comErrors.delete(MAC);
        this.changed.add(MAC);
      }
      if (topic.includes('PROWT')) {
        const { MAC, param, ERR, alarm, method } = JSON.parse(text) as Report;
        this.setStatus(MAC, param);
        if ((alarm === undefined || method === undefined) && isError(ERR)) this.setAlertStatForDevice(MAC);
      }
    } catch (error) {
      console.log('index error !!!!!!!!!', error, '话题', topic, text);
    }
    if (this.hasAnswered) this.draw();
  }

  private nowStatus(topic: string, text: string, retained: boolean): void {
    if (!text) {
      // The broker has dropped what it kept.
      const mac = topic.replace('returnnowstatus', '').replace('/', '');
      mqttClient.subscribe(`returnnowstatus${mac}`, 1);
      mqttClient.subscribe(`${mac}/returnnowstatus`, 1);
      return;
    }
    const { MAC, switch: word, type, params } = JSON.parse(text) as Report;
    if (word !== undefined && word !== this.statuses.get(MAC)) this.setStatus(MAC, word);
    if (type === 'wenshidu') this.setStatus(MAC, params);
    if (!retained || !isPlain(MAC)) return;
    // A kept report would be taken for news at the next start.
    mqttClient.publish(`returnnowstatus${MAC}`, '', 1, true);
    mqttClient.publish(`${MAC}/returnnowstatus`, '', 1, true);
  }

  /** A report without a status leaves the last one standing. */
  private setStatus(mac: string, status: unknown): void {
    if (status === undefined || status === null) return;
    this.statuses.set(mac, status);
    this.changed.add(mac);
    if (this.awaited.delete(mac)) this.hasAnswered = true;
  }

  private setOnline({ MAC, isOnLine }: Report): void {
    const before = this.shownOnline.get(MAC);
    this.online.set(MAC, isOnLine);
    this.heldBack.add(MAC);
    // oxlint-disable-next-line eqeqeq -- devices say 1 for true; nothing said is not false
    if (isOnLine == before) return;
    this.onlineChangeCount++;
    if (this.onlineChangeCount + 3 > this.requestedDeviceCount) this.pushOnline();
  }

  /** Lets the tiles see the online flags that were held back. */
  private pushOnline(): void {
    for (const mac of this.heldBack) {
      this.shownOnline.set(mac, this.online.get(mac));
      this.changed.add(mac);
    }
    this.heldBack.clear();
  }

  /** A thermostat that reports an error without naming an alarm has lost its sensor, whichever category is shown. */
  private setAlertStatForDevice(mac: string): void {
    const status = this.thermostats.has(mac) && this.statuses.get(mac);
    if (Array.isArray(status)) this.setStatus(mac, Object.assign([...status], { [places.thermostat.fault]: 1 }));
  }

  /** What the Bluetooth scan has found, by the last part of the MAC. */
  found(modules: ReadonlyMap<string, unknown>): void {
    this.inRange = modules;
    for (const [mac, { inRange }] of this.drawn) if (inRange !== this.isDeviceOnline(mac)) this.changed.add(mac);
  }

  /** Letter case counts: the scan writes capitals. */
  isDeviceOnline(mac: string): boolean {
    return this.inRange.has(lastPart(mac));
  }

  // What the tiles draw

  /** Draws what has changed since the last time. */
  draw(): void {
    this.hasAnswered = false;
    if (!this.changed.size) return;
    const changed = [...this.changed];
    this.changed.clear();
    for (const mac of changed) this.drawn.delete(mac);
    for (const mac of changed) this.watchers.get(mac)?.forEach(redraw => redraw());
    runInAction(() => this.draws.set(this.draws.get() + 1));
  }

  /** The device as it stood at the last draw. */
  of(mac: string): Live {
    let live = this.drawn.get(mac);
    if (!live) {
      live = {
        online: Boolean(this.shownOnline.get(mac)),
        unknown: !this.shownOnline.has(mac),
        status: this.statuses.get(mac),
        comError: this.comErrors.has(mac),
        inRange: this.isDeviceOnline(mac),
      };
      this.drawn.set(mac, live);
    }
    return live;
  }

  watch(mac: string, redraw: () => void): () => void {
    let own = this.watchers.get(mac);
    if (!own) this.watchers.set(mac, (own = new Set()));
    own.add(redraw);
    return () => {
      own.delete(redraw);
      if (!own.size) this.watchers.delete(mac);
    };
  }
}

const isError = (code: unknown): boolean => code !== undefined && code !== null && code !== 0;
/** A half-written record has no MAC. */
const lastPart = (mac: string | undefined): string => mac?.split(':').at(-1) ?? '';

export const live = new LiveDevices();
