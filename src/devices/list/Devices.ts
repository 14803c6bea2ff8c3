/** The devices of the chosen category: loaded, searched, and asked how they stand. */
import { categoryEndpoints } from '../../accounts/categories';
import { type Screen, observableState } from '../../navigation/Screen';
import { pause } from '../../platform/timers';
import { alert } from '../../shell/alerts';
import type { AppEvents } from '../../shell/events';
import { mqttClient, mqttInit } from '../../shell/links/mqtt';
import { hasNoWildcards } from '../../shell/links/MqttConnection';
import { isCode } from '../kit/readings/readings';
import { type DeviceRecord, parseDevices } from '../record';
import { liveDevices } from './liveDevices';
import { Search } from './Search';

/** Subscribing many devices stops for the user's taps after so many ms. */
const maxBlockingTime = 8;

export class Devices {
  readonly state = observableState({
    /** As far as the search has left them. */
    resultData: [] as DeviceRecord[],
    isLoadComplete: false,
    /** The whole screen is the retry page. */
    requestFail: false,
    /** Counts the wishes to see the list's beginning. */
    scrollToTopCount: 0,
  });
  readonly search = new Search(this.state, () => this.flatListToTop());
  private retryTimes = 0;
  /** Whatever the search has left of them. `isOwn`: this phone knows them, and the broker does not. */
  private loadedCategory: { id: string; devices: DeviceRecord[]; isLocal?: true } = { id: '', devices: [] };
  /** The newest request: what an older one brings is no longer wanted. */
  private latestRequest = 0;

  constructor(private readonly screen: Screen) {}

  async getAllFenLei(id: string): Promise<void> {
    const { state } = this;
    const request = ++this.latestRequest;
    state.isLoadComplete = false;
    // While the same category comes anew, its tiles stay.
    if (this.loadedCategory.id !== id) this.showCategory({ id, devices: [] });
    const onMissingAnswer = (age: number) => request === this.latestRequest && this.showRetryPageIfEmpty(age);
    const answer = await this.screen.loadAnswer(
      categoryEndpoints.getDevicesByClassifyId,
      { classifyId: id },
      onMissingAnswer,
    );
    if (request !== this.latestRequest) return;
    if (!answer.success) return this.screen.showRefusal(categoryEndpoints.getDevicesByClassifyId, answer);
    if (!Array.isArray(answer.result ?? [])) return this.showRetryPageIfEmpty();
    const devices = parseDevices(answer.result);
    this.showCategory({ id, devices });
    state.isLoadComplete = true;
    this.search.reset();
    liveDevices.requestedDeviceCount += devices.length;
    // Most devices answer at once: their tiles need not wait for the tick.
    this.screen.runAfter(500, () => liveDevices.redrawChanged());
    this.screen.runAfter(3000, () => {
      liveDevices.markUnansweredOffline(devices);
      liveDevices.redrawChanged();
    });
    this.reloadIfIncomplete(id, devices);
    await this.subscribeAndQuery(devices);
  }

  /** Those that this phone itself knows. */
  async showLocalDevices(id: string, loadingDevices: Promise<DeviceRecord[] | undefined>): Promise<void> {
    const request = ++this.latestRequest;
    const devices = await loadingDevices;
    if (!devices || !this.screen.isOpen || request !== this.latestRequest) return;
    this.search.reset();
    this.showCategory({ id, devices, isLocal: true });
    this.state.isLoadComplete = true;
  }

  /** Takes the place of the tiles, whatever the search had left of them. */
  private showCategory(category: typeof this.loadedCategory): void {
    this.loadedCategory = category;
    this.state.resultData = category.devices;
    this.state.requestFail = false;
  }

  /**
   * What was asked for is on its way no longer, but still wanted. For the first five seconds it is asked for again without a
   * word. Tiles stay: most of what they do needs no back end. So does a category that is known to be empty.
   */
  readonly showRetryPageIfEmpty = (age = Infinity): void => {
    if (age > 5000 && !this.loadedCategory.devices.length && !this.state.isLoadComplete) this.state.requestFail = true;
  };

  /** The category itself, not only what a search has left of it. */
  get isEmpty(): boolean {
    return !this.state.resultData.length && !this.loadedCategory.devices.length;
  }

  /** A record without its product is half written: the next answer may have it whole. */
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

  /** Many devices are a lot to say at once: the user's taps come in between. */
  private async subscribeAndQuery(devices: DeviceRecord[]): Promise<void> {
    const request = this.latestRequest;
    let startedAt = performance.now();
    for (const device of devices) {
      if (!mqttClient.isConnected()) return mqttInit();
      if (!hasNoWildcards(device.macAddress)) continue;
      liveDevices.getIsOnLine(device);
      if (isCode(device.isHaveChild, 1)) liveDevices.getDuoLuParam(device.macAddress);
      if (performance.now() - startedAt < maxBlockingTime) continue;
      await pause();
      if (!this.screen.isOpen || request !== this.latestRequest) return;
      startedAt = performance.now();
    }
  }

  /** The broker has followed the list. */
  subscribeLoadedCategory(): void {
    if (!this.loadedCategory.isLocal) void this.subscribeAndQuery(this.loadedCategory.devices);
  }

  /** The reload may take its time, and until then a tile must not open its page under the old name. */
  applyNewName({ businessId, nickName }: AppEvents['renamed']): void {
    const withNewName = (record: DeviceRecord): DeviceRecord =>
      record.businessId === businessId
        ? { ...record, nickName }
        : record.childDevices
          ? { ...record, childDevices: record.childDevices.map(withNewName) }
          : record;
    this.state.resultData = this.state.resultData.map(withNewName);
  }

  flatListToTop(): void {
    this.state.scrollToTopCount++;
  }
}
