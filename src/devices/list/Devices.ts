/** The devices of the chosen category: loaded, searched, and asked how they stand. */
import { categoryCalls } from '../../accounts/categories';
import { type Screen, watched } from '../../navigation/Screen';
import { pause } from '../../platform/waiting';
import { alert } from '../../shell/alerts';
import type { AppEvents } from '../../shell/events';
import { mqttClient, mqttInit } from '../../shell/links/mqtt';
import { isPlain } from '../../shell/links/mqttConnection';
import { is } from '../kit/readings/readings';
import { type DeviceRecord, devicesOf } from '../record';
import { live } from './live';
import { Search } from './Search';

/** Subscribing many devices stops for the user's taps after so many ms. */
const breath = 8;

export class Devices {
  readonly state = watched({
    /** As far as the search has left them. */
    resultData: [] as DeviceRecord[],
    isLoadComplete: false,
    /** The whole screen is the retry page. */
    requestFail: false,
    /** Counts the wishes to see the list's beginning. */
    toTop: 0,
  });
  readonly search = new Search(this.state, () => this.flatListToTop());
  private retryTimes = 0;
  /** Whatever the search has left of them. `isOwn`: this phone knows them, and the broker does not. */
  private loaded: { id: string; devices: DeviceRecord[]; isOwn?: true } = { id: '', devices: [] };
  /** The newest request: what an older one brings is no longer wanted. */
  private newest = 0;

  constructor(private readonly screen: Screen) {}

  async getAllFenLei(id: string): Promise<void> {
    const { state } = this;
    const request = ++this.newest;
    state.isLoadComplete = false;
    // While the same category comes anew, its tiles stay.
    if (this.loaded.id !== id) this.show({ id, devices: [] });
    const lost = (age: number) => request === this.newest && this.lose(age);
    const answer = await this.screen.askToRead(categoryCalls.getDevicesByClassifyId, { classifyId: id }, lost);
    if (request !== this.newest) return;
    if (!answer.success) return this.screen.refused(categoryCalls.getDevicesByClassifyId, answer);
    if (!Array.isArray(answer.result ?? [])) return this.lose();
    const devices = devicesOf(answer.result);
    this.show({ id, devices });
    state.isLoadComplete = true;
    this.search.forget();
    live.requestedDeviceCount += devices.length;
    // Most devices answer at once: their tiles need not wait for the tick.
    this.screen.later(500, () => live.draw());
    this.screen.later(3000, () => {
      live.settle(devices);
      live.draw();
    });
    this.checkProducts(id, devices);
    await this.subscribe(devices);
  }

  /** Those that this phone itself knows. */
  async showOwn(id: string, coming: Promise<DeviceRecord[] | undefined>): Promise<void> {
    const request = ++this.newest;
    const devices = await coming;
    if (!devices || !this.screen.isOpen || request !== this.newest) return;
    this.search.forget();
    this.show({ id, devices, isOwn: true });
    this.state.isLoadComplete = true;
  }

  /** Takes the place of the tiles, whatever the search had left of them. */
  private show(loaded: typeof this.loaded): void {
    this.loaded = loaded;
    this.state.resultData = loaded.devices;
    this.state.requestFail = false;
  }

  /**
   * What was asked for is on its way no longer, but still wanted. For the first five seconds it is asked for again without a
   * word. Tiles stay: most of what they do needs no back end. So does a category that is known to be empty.
   */
  readonly lose = (age = Infinity): void => {
    if (age > 5000 && !this.loaded.devices.length && !this.state.isLoadComplete) this.state.requestFail = true;
  };

  /** The category itself, not only what a search has left of it. */
  get isEmpty(): boolean {
    return !this.state.resultData.length && !this.loaded.devices.length;
  }

  /** A record without its product is half written: the next answer may have it whole. */
  private checkProducts(id: string, devices: DeviceRecord[]): void {
    const strange = devices.filter(({ productBusinessId }) => !productBusinessId);
    if (strange.length && this.retryTimes < 3) {
      this.retryTimes++;
      void this.getAllFenLei(id);
      return;
    }
    this.retryTimes = 0;
    for (const record of strange) alert('', JSON.stringify(record));
  }

  /** Many devices are a lot to say at once: the user's taps come in between. */
  private async subscribe(devices: DeviceRecord[]): Promise<void> {
    const request = this.newest;
    let since = performance.now();
    for (const device of devices) {
      if (!mqttClient.isConnected()) return mqttInit();
      if (!isPlain(device.macAddress)) continue;
      live.getIsOnLine(device);
      if (is(device.isHaveChild, 1)) live.getDuoLuParam(device.macAddress);
      if (performance.now() - since < breath) continue;
      await pause();
      if (!this.screen.isOpen || request !== this.newest) return;
      since = performance.now();
    }
  }

  /** The broker has followed the list. */
  subscribeLoaded(): void {
    if (!this.loaded.isOwn) void this.subscribe(this.loaded.devices);
  }

  /** The reload may take its time, and until then a tile must not open its page under the old name. */
  takeName({ businessId, nickName }: AppEvents['renamed']): void {
    const named = (record: DeviceRecord): DeviceRecord =>
      record.businessId === businessId
        ? { ...record, nickName }
        : record.childDevices
          ? { ...record, childDevices: record.childDevices.map(named) }
          : record;
    this.state.resultData = this.state.resultData.map(named);
  }

  flatListToTop(): void {
    this.state.toTop++;
  }
}
