/**
 * The latest state of the listed devices. A report only changes this store. The tiles follow together when
 * `redrawChanged` runs.
 */
import { observable, runInAction } from 'mobx';

import { runAfter, startStopwatch } from '../../platform/timers';
import { DateUtils } from '../../shell/dates';
import { mqttClient } from '../../shell/links/mqtt';
import { isValidTopicPart, type Message } from '../../shell/links/MqttConnection';
import { settings } from '../../shell/settings';
import { collectChatMessages } from '../kit/chat/ChatHistory';
import { OfflineCheck } from '../kit/link/OfflineCheck';
import { equalsCode } from '../kit/readings/readings';
import { findDeviceClass, type DeviceClass, type DeviceRecord } from '../record';
import { findFaultPosition } from './findFaultPosition';
import { HomeSupply } from './HomeSupply';

/** The state of a device that its tile shows. After each change there is a new object. */
export interface DeviceState {
  online: boolean;
  /** True until the device replies, or has been silent for so long that it counts as offline. */
  isOnlineUnknown: boolean;
  /**
   * The last reported status: an array, an object or a text, depending on the device. `undefined` before the first
   * report.
   */
  status: unknown;
  /** Whether the Wi-Fi module has lost the connection to the product behind it. */
  comError: boolean;
  /** Whether the phone has found the device over Bluetooth. */
  inRange: boolean;
}

/**
 * The first part of a topic. The device's MAC address follows it, and the reports themselves don't contain the address.
 */
const statusTopic = 'ClientProducerToServer';
/** The topics on which devices report. Each device family uses some of them. */
const subscriptions: readonly (readonly [topic: (mac: string) => string, qos: 0 | 1])[] = [
  [mac => `returnisonline${mac}`, 0],
  [mac => `${mac}/returnisonline`, 0],
  [mac => `returnnowstatus${mac}`, 1],
  [mac => `${mac}/returnnowstatus`, 1],
  [mac => `PowerRead${mac}`, 1],
  [mac => `PROWT${mac}`, 1],
  [mac => statusTopic + mac, 1],
];

const timestamp = () => DateUtils.getTimeStamp();
const statusQueryText = (mac: string) =>
  `{method: "getStatus", mac: "${mac}", commandContent: "","time":${timestamp()}}`;
/** The queries of all device families. Every device gets all of them, and replies to those that it understands. */
const queries: readonly (readonly [topic: string, text: (mac: string) => string])[] = [
  ['findisonline', () => '{}'],
  ['findnowstatus', statusQueryText],
  ['ServerProducerToClient', () => '{"method":"find"}'],
  ['APPWT', () => `{"method":"find","time":${timestamp()}}`],
  ['PowerRefresh', mac => `{"method":"refresh", "MAC":"${mac}", "time":${timestamp()}}`],
];

/**
 * The method of the reports that contain the status, for device classes that also report other things on "PROWT", such
 * as settings. The queries of any phone cause such reports.
 */
const statusMethods: Partial<Record<DeviceClass, string>> = {
  multiChannelClassId: 'front',
  powerSupplyClassId: 'pw_return',
  pwmGeneratorClassId: 'pwm_return',
  pwmGeneratorBClassId: 'pwm_return',
};
/** The tiles of these classes only show an icon. Their devices don't reply to the queries of the device list. */
const classesWithoutStatus = new Set<unknown>(['timeClockClassId', 'weatherClockClassId']);
/** The screen of a master with several power supplies. */
const masterScreen = 'SheBeiCaoZuoIndexQunKongScreen';
/** The screens of regulators. Regulators share their classes with thermostats, whose status may have any method. */
const regulatorScreens = new Set(['SheBeiCaoZuoWenDuZDLK8Screen', 'SheBeiCaoZuoWenDuZGSK8Screen']);

/** Returns `undefined` if the device's status may have any method. */
function findStatusMethod(device: DeviceRecord): string | undefined {
  if (regulatorScreens.has(device.controllerURL)) return 'tm_return';
  const deviceClass = findDeviceClass(device);
  return deviceClass && statusMethods[deviceClass];
}

/** Whether the device is a weather clock, or a power supply with the same display. */
const hasChat = (device: DeviceRecord): boolean =>
  findDeviceClass(device) === 'weatherClockClassId' ||
  device.productBusinessId === settings.products.displayPowerSupplyProductId;

/** The time after a command during which several reports may be replies to quick taps, in ms. */
const maxReplyTime = 10_000;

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
  /** Only in the list of a master: the bus address of the supply that the master shows on its own display. */
  home_addr?: unknown;
}

const thermostatClasses = new Set<unknown>(['thermostatClassId', 'thermostatV2ClassId', 'thermostatV2bClassId']);

class LiveDevices {
  private readonly reportedOnline = new Map<string, unknown>();
  private readonly statuses = new Map<string, unknown>();
  private readonly comErrors = new Set<string>();
  /** The supplies that the tiles of masters show, by the master's MAC address. */
  private readonly homeSupplies = new Map<string, HomeSupply>();
  /** All devices that a list has shown since the app started, by MAC address. */
  private readonly devices = new Map<string, DeviceRecord>();
  /** The modules that the Bluetooth scan has found. The keys are the last bytes of their MAC addresses. */
  private modulesInRange: ReadonlyMap<string, unknown> = new Map();

  /**
   * The online states that tiles and filters use. While a category is loading, they change together, not one by one.
   */
  private readonly shownOnline = new Map<string, unknown>();
  /** Devices whose latest online state isn't in `shownOnline` yet. */
  private readonly pendingOnlineMacs = new Set<string>();
  /** How many online reports have changed a state since the app started. */
  private onlineChangeCount = 0;
  /**
   * How many devices were loaded recently. New online states are shown when `onlineChangeCount` nearly reaches this
   * number.
   */
  requestedDeviceCount = 0;

  private readonly subscribedMacs = new Set<string>();
  /** The devices whose online state was reported since the last reconnect, and not only stored at the broker. */
  private readonly macsWithLiveReport = new Set<string>();
  private readonly offlineChecks = new Map<string, OfflineCheck>();
  /**
   * The devices that may still reply to a command, by MAC address. Their reports are shown immediately. The functions
   * return the time since the last command, in ms.
   */
  private readonly operatedDevices = new Map<string, () => number>();
  private hasAwaitedReplyArrived = false;
  private readonly changedMacs = new Set<string>();
  private readonly drawnStates = new Map<string, DeviceState>();
  private readonly watchers = new Map<string, Set<() => void>>();
  /** Increases with each redraw. Views that depend on all devices observe this. */
  readonly drawCount = observable.box(0);

  // Subscriptions and queries

  /** Call this when a device list opens. The stored states are outdated: without a device list, reports are ignored. */
  reset(): void {
    this.forgetReports();
    this.modulesInRange = new Map();
  }

  /** Makes `getIsOnLine` subscribe to all devices again and query them again. */
  forgetSubscriptions(): void {
    this.subscribedMacs.clear();
  }

  /** Call this after a reconnect. The reports that the broker has stored meanwhile may be newer than those before. */
  onReconnect(): void {
    this.macsWithLiveReport.clear();
    for (const check of this.offlineChecks.values()) check.stop();
  }

  /** Forgets everything that the devices have reported, and the subscriptions to their reports. */
  forgetReports(): void {
    for (const mac of [...this.shownOnline.keys(), ...this.statuses.keys()]) this.changedMacs.add(mac);
    for (const check of this.offlineChecks.values()) check.stop();
    for (const collection of [
      this.reportedOnline,
      this.shownOnline,
      this.pendingOnlineMacs,
      this.statuses,
      this.homeSupplies,
      this.subscribedMacs,
      this.macsWithLiveReport,
      this.offlineChecks,
    ])
      collection.clear();
  }

  /**
   * Call this some time after the queries. Devices that haven't replied by then are shown as offline. Those that are
   * online, but haven't reported a status, are queried once more, because a message may have been lost.
   */
  markSilentDevicesOffline(devices: readonly DeviceRecord[]): void {
    this.requestedDeviceCount = 0;
    this.showPendingOnlineStates();
    for (const { macAddress: mac, isHaveChild } of devices) {
      const hasStatus = this.statuses.has(mac) || classesWithoutStatus.has(this.findClass(mac));
      if (this.shownOnline.get(mac) && !hasStatus) {
        this.sendQueries(mac);
        if (equalsCode(isHaveChild, 1)) this.getDuoLuParam(mac);
      }
      if (this.shownOnline.has(mac)) continue;
      this.shownOnline.set(mac, undefined);
      this.changedMacs.add(mac);
    }
  }

  /**
   * Subscribes to a device's reports and queries its status, unless that has already happened. The broker must be
   * connected.
   */
  getIsOnLine(device: DeviceRecord): void {
    const mac = device.macAddress;
    if (this.subscribedMacs.has(mac)) return;
    this.devices.set(mac, device);
    if (device.controllerURL === masterScreen) this.getHomeSupply(mac);
    for (const [topic, qos] of subscriptions) mqttClient.subscribe(topic(mac), qos);
    if (hasChat(device)) collectChatMessages(mac);
    this.sendQueries(mac);
    this.subscribedMacs.add(mac);
  }

  /** Queries the channels of a multi-channel device. */
  getDuoLuParam(mac: string): void {
    mqttClient.publish(`APPWT${mac}`, `{"method":"front","time":${timestamp()}}`);
  }

  queryStatus(mac: string): void {
    mqttClient.publish(`findnowstatus${mac}`, statusQueryText(mac));
  }

  /** Call this when the user has sent a command to a device. The device's reply is then shown immediately. */
  expectReply(mac: string): void {
    this.operatedDevices.set(mac, startStopwatch());
  }

  /** Queries the devices that may not have replied to a command. Either the command or the reply was lost. */
  queryUnansweredDevices(): void {
    for (const mac of this.operatedDevices.keys()) {
      this.sendQueries(mac);
      this.homeSupplies.get(mac)?.query();
    }
  }

  private sendQueries(mac: string): void {
    for (const [topic, text] of queries) mqttClient.publish(topic + mac, text(mac));
  }

  // Reports

  /**
   * Applies a report, or logs it if it can't be parsed. Only accepts strict JSON: reports in a looser format are meant
   * for the device's own screen, not for the device list.
   */
  handleMessage({ destinationName: topic, payloadString: text, retained }: Message): void {
    try {
      if (topic.includes(statusTopic)) this.applyRelayReport(topic, JSON.parse(text) as Report, retained);
      if (topic.includes('returnisonline')) this.applyOnlineReport(JSON.parse(text) as Report, retained);
      if (topic.includes('returnnowstatus')) this.handleStatusMessage(topic, text, retained);
      if (topic.includes('PowerRead')) this.applyPowerReport(JSON.parse(text) as Report, retained);
      if (topic.includes('PROWT')) this.applyProductReport(topic, JSON.parse(text) as Report, retained);
    } catch (error) {
      console.log('index error !!!!!!!!!', error, '话题', topic, text);
    }
    if (this.hasAwaitedReplyArrived) this.redrawChanged();
  }

  private applyRelayReport(topic: string, { param, method }: Report, retained: boolean): void {
    const mac = topic.slice(topic.indexOf(statusTopic) + statusTopic.length);
    // Other device classes only report settings and upgrades here. These reports have a method.
    if (this.findClass(mac) === 'relaySwitchClassId' && method === undefined) this.setStatus(mac, param, retained);
  }

  private applyPowerReport({ MAC, param, ERR }: Report, retained: boolean): void {
    this.setStatus(MAC, param, retained);
    this.setComError(MAC, ERR);
  }

  /** Applies a report on "PROWT". Most device families use this topic. */
  private applyProductReport(topic: string, report: Report, retained: boolean): void {
    const { MAC, param, ERR, alarm, method, home_addr: homeAddress } = report;
    if (method === 'devlist') this.applySupplyList(topic.replace('PROWT', ''), homeAddress, param);
    if (!this.isStatusMethod(MAC, method)) return;
    const isOfOtherSupply = this.homeSupplies.get(MAC)?.acceptStatus(param) === false;
    if (isOfOtherSupply) return;
    this.setStatus(MAC, param, retained);
    if (this.findClass(MAC) === 'powerSupplyClassId') this.setComError(MAC, ERR);
    if ((alarm === undefined || method === undefined) && isErrorCode(ERR)) this.setAlertStatForDevice(MAC, retained);
  }

  /** Whether reports with this method on "PROWT" contain the device's status. */
  private isStatusMethod(mac: string, method: unknown): boolean {
    const device = this.devices.get(mac);
    const statusMethod = device && findStatusMethod(device);
    return statusMethod === undefined || method === statusMethod;
  }

  private applySupplyList(mac: string, homeAddress: unknown, rows: unknown): void {
    const isStatusOutdated = this.getHomeSupply(mac).applyList(homeAddress, rows);
    if (isStatusOutdated && this.statuses.delete(mac)) this.changedMacs.add(mac);
  }

  private getHomeSupply(mac: string): HomeSupply {
    const homeSupply = this.homeSupplies.get(mac) ?? new HomeSupply(mac);
    this.homeSupplies.set(mac, homeSupply);
    return homeSupply;
  }

  /** Call this regularly. Finds out whether masters show another supply than their tiles. */
  checkHomeSupplies(): void {
    for (const homeSupply of this.homeSupplies.values()) homeSupply.queryListIfSilent();
  }

  private findClass(mac: string): DeviceClass | undefined {
    const device = this.devices.get(mac);
    return device && findDeviceClass(device);
  }

  private handleStatusMessage(topic: string, text: string, retained: boolean): void {
    // An empty message only means that the retained report was deleted from the broker. Don't renew the subscription:
    // the broker would deliver a newer retained report, whose deletion makes all phones subscribe again, and so on.
    if (!text) return;
    const { MAC, switch: switchState, type, params } = JSON.parse(text) as Report;
    if (switchState !== undefined) this.setStatus(MAC, switchState, retained);
    if (type === 'wenshidu') this.setStatus(MAC, params, retained);
    if (!retained || !isValidTopicPart(MAC)) return;
    // Delete the retained report from the broker. Otherwise it would look like a new one at the next start.
    mqttClient.publish(`returnnowstatus${MAC}`, '', 1, true);
    mqttClient.publish(`${MAC}/returnnowstatus`, '', 1, true);
  }

  /** Keeps the previous status if the report contains none. */
  private setStatus(mac: string, status: unknown, retained: boolean): void {
    if (status === undefined || status === null) return;
    // A device that reports is online, whatever others say.
    if (!retained) {
      this.offlineChecks.get(mac)?.stop();
      if (this.reportedOnline.get(mac) === false) this.setOnline(mac, true);
    }
    this.statuses.set(mac, status);
    this.changedMacs.add(mac);
    const timeSinceCommand = this.operatedDevices.get(mac);
    if (!timeSinceCommand) return;
    this.hasAwaitedReplyArrived = true;
    // An earlier report may be the reply to an earlier tap, or only contain a new reading.
    if (timeSinceCommand() > maxReplyTime) this.operatedDevices.delete(mac);
  }

  private setComError(mac: string, errorCode: unknown): void {
    if (isErrorCode(errorCode)) this.comErrors.add(mac);
    else this.comErrors.delete(mac);
    this.changedMacs.add(mac);
  }

  private applyOnlineReport({ MAC, isOnLine }: Report, retained: boolean): void {
    // The broker delivers its stored message after each subscription. It can be older than the last report.
    if (retained && this.macsWithLiveReport.has(MAC)) return;
    if (!retained) this.macsWithLiveReport.add(MAC);
    if (!isOnLine) return this.getOfflineCheck(MAC).onOfflineReport();
    this.getOfflineCheck(MAC).onOnlineReport();
    this.setOnline(MAC, isOnLine);
  }

  private getOfflineCheck(mac: string): OfflineCheck {
    const check =
      this.offlineChecks.get(mac) ??
      new OfflineCheck({
        runAfter,
        isShownOnline: () => Boolean(this.reportedOnline.get(mac)),
        query: () => isValidTopicPart(mac) && mqttClient.publish(`findisonline${mac}`, '{}'),
        onOffline: () => this.setOnline(mac, false),
      });
    this.offlineChecks.set(mac, check);
    return check;
  }

  private setOnline(mac: string, isOnline: unknown): void {
    const shownOnline = this.shownOnline.get(mac);
    this.reportedOnline.set(mac, isOnline);
    this.pendingOnlineMacs.add(mac);
    if (isOnline == shownOnline) return;
    this.onlineChangeCount++;
    if (this.onlineChangeCount + 3 > this.requestedDeviceCount) this.showPendingOnlineStates();
  }

  /** Copies the latest online states to `shownOnline`. */
  private showPendingOnlineStates(): void {
    for (const mac of this.pendingOnlineMacs) {
      this.shownOnline.set(mac, this.reportedOnline.get(mac));
      this.changedMacs.add(mac);
    }
    this.pendingOnlineMacs.clear();
  }

  /**
   * Shows a sensor error on the tile of a thermostat. Thermostats report this fault only as `ERR`, without an alarm.
   */
  private setAlertStatForDevice(mac: string, retained: boolean): void {
    const status = this.statuses.get(mac);
    const device = this.devices.get(mac);
    if (!device || !thermostatClasses.has(findDeviceClass(device)) || !Array.isArray(status)) return;
    const statusWithFault: unknown[] = [...status];
    statusWithFault[findFaultPosition(device)] = 1;
    this.setStatus(mac, statusWithFault, retained);
  }

  /** `modules` are the results of the Bluetooth scan. The keys are the last bytes of the MAC addresses. */
  setModulesInRange(modules: ReadonlyMap<string, unknown>): void {
    this.modulesInRange = modules;
    for (const [mac, { inRange }] of this.drawnStates)
      if (inRange !== this.isDeviceOnline(mac)) this.changedMacs.add(mac);
  }

  /** Whether the Bluetooth scan has found the device. Only works for MAC addresses in upper case. */
  isDeviceOnline(mac: string): boolean {
    return this.modulesInRange.has(getLastMacByte(mac));
  }

  // Tiles

  /** Updates the tiles of all devices that have changed since the last call. */
  redrawChanged(): void {
    this.hasAwaitedReplyArrived = false;
    if (!this.changedMacs.size) return;
    const changed = [...this.changedMacs];
    this.changedMacs.clear();
    for (const mac of changed) this.drawnStates.delete(mac);
    for (const mac of changed) this.watchers.get(mac)?.forEach(redraw => redraw());
    runInAction(() => this.drawCount.set(this.drawCount.get() + 1));
  }

  /** The state of the device at the last redraw. */
  getState(mac: string): DeviceState {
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

  /** Calls `redraw` whenever the device's state has changed. Returns a function that ends this. */
  watch(mac: string, redraw: () => void): () => void {
    let macWatchers = this.watchers.get(mac);
    if (!macWatchers) {
      macWatchers = new Set();
      this.watchers.set(mac, macWatchers);
    }
    macWatchers.add(redraw);
    return () => {
      macWatchers.delete(redraw);
      if (!macWatchers.size) this.watchers.delete(mac);
    };
  }
}

const isErrorCode = (code: unknown): boolean => code !== undefined && code !== null && code !== 0;
/** Incomplete records have no MAC address. */
const getLastMacByte = (mac: string | undefined): string => mac?.split(':').at(-1) ?? '';

export const liveDevices = new LiveDevices();
