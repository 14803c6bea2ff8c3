/**
 * What the listed devices last said. It lives beside the screen and as long as the app: reports only write into it, and
 * the tiles that are to be seen are told of their changes together, at the next `draw`.
 */
import { observable, runInAction } from 'mobx';

import { DateUtils } from '../../shell/dates';
import { mqttClient } from '../../shell/links/mqtt';
import { hasNoWildcards, type Message } from '../../shell/links/MqttConnection';
import { statusPositions } from '../kit/readings/statusPositions';
import { deviceClassOf, type DeviceRecord } from '../record';

/** One device as it is drawn; another object as soon as anything has changed. */
export interface DeviceState {
  online: boolean;
  /** Just asked: it may be there or not. */
  isOnlineUnknown: boolean;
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

const timestamp = () => DateUtils.getTimeStamp();
const statusQueryText = (mac: string) =>
  `{method: "getStatus", mac: "${mac}", commandContent: "","time":${timestamp()}}`;
/** Every device is asked in the words of every family, and answers its own. */
const queries: readonly (readonly [topic: string, text: (mac: string) => string])[] = [
  ['findisonline', () => '{}'],
  ['findnowstatus', statusQueryText],
  ['ServerProducerToClient', () => '{"method":"find"}'],
  ['APPWT', () => `{"method":"find","time":${timestamp()}}`],
  ['PowerRefresh', mac => `{"method":"refresh", "MAC":"${mac}", "time":${timestamp()}}`],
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
  private readonly reportedOnline = new Map<string, unknown>();
  private readonly statuses = new Map<string, unknown>();
  private readonly comErrors = new Set<string>();
  private readonly thermostats = new Set<string>();
  /** Last parts of the MACs that a Bluetooth scan has found. */
  private modulesInRange: ReadonlyMap<string, unknown> = new Map();

  /** The online flags that tiles and filters know, a little behind while a category is being loaded. */
  private readonly shownOnline = new Map<string, unknown>();
  private readonly heldBackMacs = new Set<string>();
  /** Online reports that changed a flag, and devices asked since the count last began. */
  private onlineChangeCount = 0;
  requestedDeviceCount = 0;

  private readonly subscribedMacs = new Set<string>();
  /** Devices that the user has just told something: their next status does not wait for the tick. */
  private readonly awaitedMacs = new Set<string>();
  private hasAwaitedAnswer = false;
  private readonly changedMacs = new Set<string>();
  private readonly drawnStates = new Map<string, DeviceState>();
  private readonly watchers = new Map<string, Set<() => void>>();
  /** Counts the draws; what depends on all devices at once watches this. */
  readonly drawCount = observable.box(0);

  // What the screen does to the devices

  /** For a new list: nobody has listened since the last one closed. */
  start(): void {
    this.forgetReports();
    this.modulesInRange = new Map();
  }

  /** Every device is subscribed and asked again when it is next loaded. */
  forgetSubscriptions(): void {
    this.subscribedMacs.clear();
  }

  /** So that nothing of what they said before is believed. */
  forgetReports(): void {
    for (const mac of [...this.shownOnline.keys(), ...this.statuses.keys()]) this.changedMacs.add(mac);
    for (const collection of [
      this.reportedOnline,
      this.shownOnline,
      this.heldBackMacs,
      this.statuses,
      this.subscribedMacs,
    ])
      collection.clear();
  }

  /** Whoever has not answered by now is not there. */
  markUnansweredOffline(devices: readonly DeviceRecord[]): void {
    this.requestedDeviceCount = 0;
    this.showHeldBackOnline();
    for (const { macAddress: mac } of devices) {
      if (this.shownOnline.has(mac)) continue;
      this.shownOnline.set(mac, undefined);
      this.changedMacs.add(mac);
    }
  }

  /** Only on a connected client. */
  getIsOnLine(device: DeviceRecord): void {
    const mac = device.macAddress;
    if (this.subscribedMacs.has(mac)) return;
    if (thermostatClasses.has(deviceClassOf(device))) this.thermostats.add(mac);
    for (const [topic, qos] of subscriptions) mqttClient.subscribe(topic(mac), qos);
    this.query(mac);
    this.subscribedMacs.add(mac);
  }

  getDuoLuParam(mac: string): void {
    mqttClient.publish(`APPWT${mac}`, `{"method":"front","time":${timestamp()}}`, 1, false);
  }

  queryStatus(mac: string): void {
    mqttClient.publish(`findnowstatus${mac}`, statusQueryText(mac), 1, false);
  }

  awaitAnswer(mac: string): void {
    this.awaitedMacs.add(mac);
  }

  /** Their answer to a tap was lost, or they have missed the tap. */
  queryAwaitedDevices(): void {
    for (const mac of this.awaitedMacs) this.query(mac);
  }

  private query(mac: string): void {
    for (const [topic, text] of queries) mqttClient.publish(topic + mac, text(mac), 1, false);
  }

  // What the devices say

  /**
   * Reads a report; one that is none, or lacks what it needs, gives a line on the console. What the list shows is told in
   * strict JSON: a looser text is meant for a device's own page.
   */
  handleMessage({ destinationName: topic, payloadString: text, retained }: Message): void {
    try {
      if (topic.includes('ClientProducerToServer')) {
        const { param } = JSON.parse(text) as Report;
        this.setStatus(topic.slice(topic.indexOf('ClientProducerToServer') + 22), param);
      }
      if (topic.includes('returnisonline')) this.setOnline(JSON.parse(text) as Report);
      if (topic.includes('returnnowstatus')) this.applyNowStatus(topic, text, retained);
      if (topic.includes('PowerRead')) {
        const { MAC, param, ERR } = JSON.parse(text) as Report;
        this.setStatus(MAC, param);
        if (isError(ERR)) this.comErrors.add(MAC);
        else this.comErrors.delete(MAC);
        this.changedMacs.add(MAC);
      }
      if (topic.includes('PROWT')) {
        const { MAC, param, ERR, alarm, method } = JSON.parse(text) as Report;
        this.setStatus(MAC, param);
        if ((alarm === undefined || method === undefined) && isError(ERR)) this.setAlertStatForDevice(MAC);
      }
    } catch (error) {
      console.log('index error !!!!!!!!!', error, '话题', topic, text);
    }
    if (this.hasAwaitedAnswer) this.redrawChanged();
  }

  private applyNowStatus(topic: string, text: string, retained: boolean): void {
    if (!text) {
      // The broker has dropped what it kept.
      const mac = topic.replace('returnnowstatus', '').replace('/', '');
      mqttClient.subscribe(`returnnowstatus${mac}`, 1);
      mqttClient.subscribe(`${mac}/returnnowstatus`, 1);
      return;
    }
    const { MAC, switch: switchState, type, params } = JSON.parse(text) as Report;
    if (switchState !== undefined && switchState !== this.statuses.get(MAC)) this.setStatus(MAC, switchState);
    if (type === 'wenshidu') this.setStatus(MAC, params);
    if (!retained || !hasNoWildcards(MAC)) return;
    // A kept report would be taken for news at the next start.
    mqttClient.publish(`returnnowstatus${MAC}`, '', 1, true);
    mqttClient.publish(`${MAC}/returnnowstatus`, '', 1, true);
  }

  /** A report without a status leaves the last one standing. */
  private setStatus(mac: string, status: unknown): void {
    if (status === undefined || status === null) return;
    this.statuses.set(mac, status);
    this.changedMacs.add(mac);
    if (this.awaitedMacs.delete(mac)) this.hasAwaitedAnswer = true;
  }

  private setOnline({ MAC, isOnLine }: Report): void {
    const shownBefore = this.shownOnline.get(MAC);
    this.reportedOnline.set(MAC, isOnLine);
    this.heldBackMacs.add(MAC);
    // oxlint-disable-next-line eqeqeq -- devices say 1 for true; nothing said is not false
    if (isOnLine == shownBefore) return;
    this.onlineChangeCount++;
    if (this.onlineChangeCount + 3 > this.requestedDeviceCount) this.showHeldBackOnline();
  }

  /** Lets the tiles see the online flags that were held back. */
  private showHeldBackOnline(): void {
    for (const mac of this.heldBackMacs) {
      this.shownOnline.set(mac, this.reportedOnline.get(mac));
      this.changedMacs.add(mac);
    }
    this.heldBackMacs.clear();
  }

  /** A thermostat that reports an error without naming an alarm has lost its sensor, whichever category is shown. */
  private setAlertStatForDevice(mac: string): void {
    const status = this.thermostats.has(mac) && this.statuses.get(mac);
    if (Array.isArray(status))
      this.setStatus(mac, Object.assign([...status], { [statusPositions.thermostat.fault]: 1 }));
  }

  /** What the Bluetooth scan has found, by the last part of the MAC. */
  setModulesInRange(modules: ReadonlyMap<string, unknown>): void {
    this.modulesInRange = modules;
    for (const [mac, { inRange }] of this.drawnStates)
      if (inRange !== this.isDeviceOnline(mac)) this.changedMacs.add(mac);
  }

  /** Letter case counts: the scan writes capitals. */
  isDeviceOnline(mac: string): boolean {
    return this.modulesInRange.has(lastMacPart(mac));
  }

  // What the tiles draw

  /** Draws what has changed since the last time. */
  redrawChanged(): void {
    this.hasAwaitedAnswer = false;
    if (!this.changedMacs.size) return;
    const changed = [...this.changedMacs];
    this.changedMacs.clear();
    for (const mac of changed) this.drawnStates.delete(mac);
    for (const mac of changed) this.watchers.get(mac)?.forEach(redraw => redraw());
    runInAction(() => this.drawCount.set(this.drawCount.get() + 1));
  }

  /** The device as it stood at the last draw. */
  stateOf(mac: string): DeviceState {
    let state = this.drawnStates.get(mac);
    if (!state) {
      state = {
        online: Boolean(this.shownOnline.get(mac)),
        isOnlineUnknown: !this.shownOnline.has(mac),
        status: this.statuses.get(mac),
        comError: this.comErrors.has(mac),
        inRange: this.isDeviceOnline(mac),
      };
      this.drawnStates.set(mac, state);
    }
    return state;
  }

  watch(mac: string, redraw: () => void): () => void {
    let macWatchers = this.watchers.get(mac);
    if (!macWatchers) this.watchers.set(mac, (macWatchers = new Set()));
    macWatchers.add(redraw);
    return () => {
      macWatchers.delete(redraw);
      if (!macWatchers.size) this.watchers.delete(mac);
    };
  }
}

const isError = (code: unknown): boolean => code !== undefined && code !== null && code !== 0;
/** A half-written record has no MAC. */
const lastMacPart = (mac: string | undefined): string => mac?.split(':').at(-1) ?? '';

export const liveDevices = new LiveDevices();
