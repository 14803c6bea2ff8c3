/** The devices of the selected category. Loads them, subscribes to their reports, and queries their status. */
import { categoryEndpoints } from '../../accounts/categories';
import { type Screen, observableState } from '../../navigation/Screen';
import { letAppRespond } from '../../platform/timers';
import { alert } from '../../shell/alerts';
import { type ApiResult, type Endpoint, isSignInExpired } from '../../shell/backEnd/rest';
import type { AppEvents } from '../../shell/events';
import { mqttClient, mqttInit } from '../../shell/links/mqtt';
import { isValidTopicPart } from '../../shell/links/MqttConnection';
import { equalsCode } from '../kit/readings/readings';
import { type DeviceRecord, parseDevices } from '../record';
import { liveDevices } from './liveDevices';
import { Search } from './Search';

/** The time after which subscribing to many devices pauses, in ms. During the pause, the app can react to taps. */
const maxBlockingTime = 8;

export class Devices {
  readonly state = observableState({
    /** The devices in the list: all of the category, or those that the search has found. */
    resultData: [] as DeviceRecord[],
    /** Whether the devices of the selected category have been loaded. */
    isLoadComplete: false,
    /** Whether the retry page is shown instead of the list. */
    requestFail: false,
    /** Each increase makes the list scroll to its top. */
    scrollToTopCount: 0,
  });
  readonly search = new Search(() => {
    this.showSearchResults();
    this.flatListToTop();
  });
  /** How often the devices have been loaded again because a record was incomplete. */
  private retryTimes = 0;
  /**
   * All devices of the category, also during a search. `isLocal` is set for devices that are only stored on this phone.
   */
  private loadedCategory: { id: string; devices: DeviceRecord[]; isLocal?: true } = { id: '', devices: [] };
  /** How many errors the back end has sent since it has last sent the devices. */
  private errorCount = 0;
  /** The number of the latest request. Responses to earlier requests are ignored. */
  private latestRequest = 0;

  constructor(private readonly screen: Screen) {}

  /** Loads and shows the devices of a category. */
  async getAllFenLei(id: string): Promise<void> {
    const { state } = this;
    const request = ++this.latestRequest;
    state.isLoadComplete = false;
    // If the same category is loaded again, keep its tiles until the response arrives.
    if (this.loadedCategory.id !== id) this.setLoadedCategory({ id, devices: [] });
    const onMissingAnswer = (elapsedMs: number) => {
      if (request === this.latestRequest) this.showRetryPageIfEmpty(elapsedMs);
    };
    const answer = await this.screen.loadWithRetries(
      categoryEndpoints.getDevicesByClassifyId,
      { classifyId: id },
      { onMissingAnswer },
    );
    if (request !== this.latestRequest) return;
    if (!answer.success || !Array.isArray(answer.result ?? []))
      return this.retryAfterError(categoryEndpoints.getDevicesByClassifyId, answer, () => {
        if (request === this.latestRequest) void this.getAllFenLei(id);
      });
    this.errorCount = 0;
    const devices = parseDevices(answer.result);
    this.setLoadedCategory({ id, devices });
    state.isLoadComplete = true;
    liveDevices.requestedDeviceCount += devices.length;
    // Most devices have replied by then. Don't wait for the next regular redraw.
    this.screen.runAfter(500, () => liveDevices.redrawChanged());
    this.screen.runAfter(3000, () => {
      liveDevices.markSilentDevicesOffline(devices);
      liveDevices.redrawChanged();
    });
    this.reloadIfIncomplete(id, devices);
    await this.subscribeAndQuery(devices);
  }

  /** Shows devices that are stored on this phone. */
  async showLocalDevices(id: string, loadingDevices: Promise<DeviceRecord[] | undefined>): Promise<void> {
    const request = ++this.latestRequest;
    const devices = await loadingDevices;
    if (!devices || !this.screen.isOpen || request !== this.latestRequest) return;
    this.setLoadedCategory({ id, devices, isLocal: true });
    this.state.isLoadComplete = true;
  }

  private setLoadedCategory(category: typeof this.loadedCategory): void {
    this.loadedCategory = category;
    this.showSearchResults();
    this.state.requestFail = false;
  }

  /** Shows the devices of the category that the search finds. Without a search, these are all. */
  private showSearchResults(): void {
    this.state.resultData = this.search.findDevices(this.loadedCategory.devices);
  }

  /**
   * Shows the retry page if the back end hasn't responded for more than five seconds. Runs after each failed attempt.
   * Does nothing if there are tiles, because most of their functions need no back end, or if the category is known to
   * be empty.
   */
  readonly showRetryPageIfEmpty = (elapsedMs = Infinity): void => {
    if (elapsedMs > 5000 && !this.loadedCategory.devices.length && !this.state.isLoadComplete)
      this.state.requestFail = true;
  };

  /**
   * Call this if the back end has answered with an error instead of the categories or devices. Runs `load` after five
   * seconds. From the second error on, the retry page replaces an empty list.
   */
  retryAfterError(endpoint: Endpoint, answer: ApiResult, load: () => void): void {
    this.errorCount++;
    const mustSignIn = isSignInExpired(endpoint, answer);
    if (mustSignIn || this.errorCount === 1) this.screen.showErrorOrSignIn(endpoint, answer);
    else this.showRetryPageIfEmpty();
    if (!mustSignIn) this.screen.runAfter(5000, load);
  }

  /** Whether the category has no devices. `false` if it has some, but the search has found none. */
  get isEmpty(): boolean {
    return !this.state.resultData.length && !this.loadedCategory.devices.length;
  }

  /**
   * If a record has no product yet, the back end is still writing it. Loads the devices again then, up to three times.
   */
  private reloadIfIncomplete(id: string, devices: DeviceRecord[]): void {
    const incompleteRecords = devices.filter(({ productBusinessId }) => !productBusinessId);
    if (incompleteRecords.length && this.retryTimes < 3) {
      this.retryTimes++;
      void this.getAllFenLei(id);
      return;
    }
    this.retryTimes = 0;
    for (const record of incompleteRecords) alert('', JSON.stringify(record));
  }

  /**
   * Subscribes to the devices' reports and queries their status. Pauses regularly, so that the app can react to taps.
   */
  private async subscribeAndQuery(devices: DeviceRecord[]): Promise<void> {
    const request = this.latestRequest;
    let startedAt = performance.now();
    for (const device of devices) {
      if (!mqttClient.isConnected()) return mqttInit();
      if (!isValidTopicPart(device.macAddress)) continue;
      liveDevices.getIsOnLine(device);
      if (equalsCode(device.isHaveChild, 1)) liveDevices.getDuoLuParam(device.macAddress);
      if (performance.now() - startedAt < maxBlockingTime) continue;
      await letAppRespond();
      if (!this.screen.isOpen || request !== this.latestRequest) return;
      startedAt = performance.now();
    }
  }

  /** Call this when the broker connects after the devices were loaded. */
  subscribeLoadedCategory(): void {
    if (!this.loadedCategory.isLocal) void this.subscribeAndQuery(this.loadedCategory.devices);
  }

  /**
   * Shows a device's new name without waiting for a reload, so that the device's screen doesn't open with the old name.
   */
  applyNewName({ businessId, nickName }: AppEvents['renamed']): void {
    const withNewName = (record: DeviceRecord): DeviceRecord => {
      if (record.businessId === businessId) return { ...record, nickName };
      if (!record.childDevices) return record;
      return { ...record, childDevices: record.childDevices.map(withNewName) };
    };
    this.loadedCategory.devices = this.loadedCategory.devices.map(withNewName);
    this.state.resultData = this.state.resultData.map(withNewName);
  }

  /** Scrolls the list to its top. */
  flatListToTop(): void {
    this.state.scrollToTopCount++;
  }
}
