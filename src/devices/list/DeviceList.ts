/** The home of the app: the devices of one category at a time, what they say, and what can be done to them from here. */
import { reaction } from 'mobx';

import {
  categoriesOf,
  categoryCalls,
  categoryName,
  localGroupId,
  type UserDeviceClassify,
} from '../../accounts/categories';
import { isVisitorSignedIn } from '../../accounts/session';
import { Screen, watched } from '../../navigation/Screen';
import { keyboard } from '../../platform/input/keyboard';
import { alert } from '../../shell/alerts';
import { DateUtils } from '../../shell/dates';
import type { AppEvents } from '../../shell/events';
import { globals } from '../../shell/globals';
import { t } from '../../shell/i18n';
import { mqttClient, mqttInit } from '../../shell/links/mqtt';
import { isPlain, type Message } from '../../shell/links/mqttConnection';
import type { Endpoint } from '../../shell/backEnd/rest';
import { settings } from '../../shell/settings';
import { oneAtATime, pause } from '../../shell/waiting';
import { refreshText } from '../kit/line/refreshText';
import { SettingsQuestion } from '../kit/phone/SettingsQuestion';
import { is } from '../kit/readings/readings';
import { removeSpeaker, speakers } from '../kit/phone/storedSpeakers';
import { type DeviceRecord, devicesOf, openDevice } from '../record';
import { checkDeviceError } from './abnormal';
import { live } from './live';
import { lastCategory, saveLastCategory } from './memory';
import { MoveDevice } from './MoveDevice';
import { startBluetoothScan } from './powerSuppliesNearby';
import { Search } from './Search';
import type { TileActions } from './tiles/tiles';

const getClassifyById = {
  path: '/api/userDevice/getUserDeviceClassifyByClassifyId',
  query: ['classifyId'],
} satisfies Endpoint;
const redrawEvery = 2000;
/** Between two questions to a meter. */
const refreshEvery = 5000;
/** Subscribing many devices stops for the user's taps after so many ms. */
const breath = 8;

/** "init" chooses a category, the last one or the first; "selectClose" stays where the user is. */
type Mode = 'init' | 'selectClose';

export class DeviceList extends Screen implements TileActions {
  readonly state = watched({
    /** The devices of the selected category, as far as the search has left them. */
    resultData: [] as DeviceRecord[],
    sheBeiFenLeiData: [] as UserDeviceClassify[],
    dangQianFenLeiId: '',
    dangQianFenLeiName: '',
    isLoadComplete: false,
    requestFail: false,
    dangQianSouSuoTiaoJian: '',
    /** Off: offline devices are hidden. */
    showAll: true,
    /** On: only what is not as it should be. */
    showError: false,
    isFenLeiXuanZeShow: false,
    menuModalShow: false,
    dangQianSheBeiFenXiangVisable: false,
    dangQianSheBeiFenXiangRen: '',
    newShareDeviceVisable: false,
    /** Counts the wishes to see the list's beginning. */
    toTop: 0,
  });
  readonly search = new Search(this.state, () => this.flatListToTop());
  readonly question = new SettingsQuestion();
  readonly moving = new MoveDevice(this, {
    categoriesCame: categories => (this.state.sheBeiFenLeiData = [...categories, localGroup()]),
    deviceMoved: () => void this.getAllFenLei(this.state.dangQianFenLeiId),
    categoryMade: () => void this.getAllUserDeviceClassify('selectClose'),
  });
  /** The visitor's account while it is signed in: it has nothing but what this phone knows. */
  private phone = '';
  private retryTimes = 0;
  /** For the life of the screen. */
  private retryTimes2 = 0;
  /** When a meter was last asked by hand. */
  private dianJiPinLv = -Infinity;
  /** What the back end last sent, and of which category. */
  private loaded: { id: string; devices: DeviceRecord[] } = { id: '', devices: [] };
  /** The newest request for devices: what an older one brings is no longer wanted. */
  private newest = 0;
  /** The same for the categories. */
  private newestCategories = 0;
  /** The list has come before the broker: what it shows is new when the broker follows. */
  private isAhead = false;
  private timers: (() => void)[] = [];

  protected override open(): void {
    live.start();
    this.own(keyboard.onGone(() => this.search.searchDeviceOnJsArray()));
    this.own(() => mqttClient.removeListener('messageReceived', this.hear));
    // Reports wait for the next tick, but whatever else is drawn shows them too.
    const drawing = reaction(
      () => ({ ...this.state }),
      () => live.draw(),
    );
    this.own(drawing);
    this.listen('mqttChongLian', () => this.connected());
    this.listen('refSheBeiFenLei', () => this.reload());
    this.listen('renamed', named => this.takeName(named));
    this.listen('refSheBeiFenLeiShanChuFenLei', () => this.reload('init'));
    this.listen('refGetSheBeiFenLei', () => void this.getAllUserDeviceClassify('selectClose'));
    this.listen('findnowstatus', mac => mqttClient.isConnected() && live.askStatus(mac));
    this.listen('tianJiaSheBei', () => this.tianJiaSheBei());
    void this.startUp();
  }

  /** From the retry page it runs once more. */
  private async startUp(): Promise<void> {
    for (const stop of this.timers.splice(0)) stop();
    const scan = this.every(redrawEvery, () => {
      // The phone has one scan, and a screen above may be using it.
      if (!this.state.resultData.length || !this.place.isInFront()) return;
      scan();
      void startBluetoothScan(this, this.question);
    });
    this.timers = [this.every(redrawEvery, () => live.draw()), scan];
    const visitor = await isVisitorSignedIn();
    if (!this.isOpen) return;
    if (visitor) return this.beginAsVisitor();
    this.isAhead = !mqttClient.isConnected();
    this.listenToBroker();
    await this.getAllUserDeviceClassify('init');
  }

  private async beginAsVisitor(): Promise<void> {
    // Only to see whether the sign-in still holds.
    void this.call(categoryCalls.getAllUserDeviceClassify);
    this.phone = settings.visitorAccount;
    this.state.sheBeiFenLeiData = [localGroup()];
    await this.showLocalGroup();
  }

  retry(): void {
    this.state.requestFail = false;
    void this.startUp();
  }

  // The broker

  /** The screen's own handler takes the place of its earlier one. */
  private listenToBroker(): void {
    mqttClient.removeListener('messageReceived', this.hear);
    mqttClient.on('messageReceived', this.hear);
    if (!mqttClient.isConnected()) return mqttInit();
    // An e-mail address may hold signs that a subscription must not.
    if (isPlain(this.newShare)) mqttClient.subscribe(this.newShare, 1);
  }

  /** Where the cloud announces that somebody shares a device with this account. */
  private get newShare(): string {
    const account = globals.curUserPhone.split('-')[1];
    return account ? `newshare${account}` : '';
  }

  private readonly hear = (message: Message): void => {
    if (message.destinationName === this.newShare) {
      this.state.newShareDeviceVisable = true;
      void this.reloadShares();
    } else live.hear(message);
  };

  /** Somebody may share a whole house. The categories come too: the first share brings the one that holds them. */
  private readonly reloadShares = oneAtATime(() => this.getAllUserDeviceClassify('selectClose'));

  private connected(): void {
    if (!this.isAhead) return this.reload();
    this.isAhead = false;
    live.forgetSubscribed();
    this.listenToBroker();
    if (this.loaded.id !== localGroupId) void this.subscribe(this.loaded.devices);
  }

  /** Whatever may have changed: everything is asked again. */
  private reload(mode: Mode = this.state.dangQianFenLeiId ? 'selectClose' : 'init'): void {
    live.forgetSubscribed();
    this.listenToBroker();
    void this.getAllUserDeviceClassify(mode);
  }

  /** The reload may take its time, and until then a tile must not open its page under the old name. */
  private takeName({ businessId, nickName }: AppEvents['renamed']): void {
    const named = (record: DeviceRecord): DeviceRecord =>
      record.businessId === businessId
        ? { ...record, nickName }
        : record.childDevices
          ? { ...record, childDevices: record.childDevices.map(named) }
          : record;
    this.state.resultData = this.state.resultData.map(named);
  }

  // Categories and their devices

  async getAllUserDeviceClassify(mode: Mode): Promise<void> {
    const { state } = this;
    // What a visitor has may have changed too, but the back end knows nothing of it.
    if (this.phone) return this.showLocalGroup();
    const request = ++this.newestCategories;
    const answer = await this.ask(categoryCalls.getAllUserDeviceClassify);
    if (request !== this.newestCategories) return;
    if (answer && !answer.success) return this.refused(categoryCalls.getAllUserDeviceClassify, answer);
    if (!Array.isArray(answer?.result)) {
      if (this.retryTimes2 < 3) {
        this.retryTimes2++;
        return this.getAllUserDeviceClassify(mode);
      }
      state.requestFail = true;
      return;
    }
    const all = (state.sheBeiFenLeiData = [...categoriesOf(answer.result), localGroup()]);
    // A category may have gone: that of received devices does with the last of them.
    const stays = mode === 'selectClose' && all.some(({ businessId }) => businessId === state.dangQianFenLeiId);
    await (stays ? this.getAllFenLei(state.dangQianFenLeiId) : this.getLocalClassfyStorage(all[0]!));
  }

  /** Back to the category that the user last chose, while there is one. */
  private async getLocalClassfyStorage(first: UserDeviceClassify): Promise<void> {
    const before = this.state.dangQianFenLeiId;
    const classifyId = await lastCategory();
    if (classifyId === undefined) return;
    let category = first;
    if (classifyId === localGroupId) category = localGroup();
    else if (classifyId) {
      const answer = await this.call(getClassifyById, { classifyId });
      if (!answer) return;
      const [found] = categoriesOf([answer.result]);
      if (found) category = { businessId: classifyId, name: found.name };
    }
    // The user may have chosen meanwhile.
    if (this.isOpen && this.state.dangQianFenLeiId === before) await this.select(category);
  }

  private select(category: UserDeviceClassify): Promise<void> {
    this.state.dangQianFenLeiId = category.businessId;
    this.state.dangQianFenLeiName = categoryName(category);
    return this.getAllFenLei(category.businessId);
  }

  async getAllFenLei(id: string): Promise<void> {
    if (id === localGroupId) return this.showLocalGroup();
    const { state } = this;
    const request = ++this.newest;
    state.isLoadComplete = false;
    // While the same category comes anew, its tiles stay.
    if (this.loaded.id !== id) this.show(id, []);
    const answer = await this.ask(categoryCalls.getDevicesByClassifyId, { classifyId: id });
    if (request !== this.newest) return;
    if (answer && !answer.success) return this.refused(categoryCalls.getDevicesByClassifyId, answer);
    if (!answer || !Array.isArray(answer.result ?? [])) {
      this.show(id, []);
      state.requestFail = true;
      return;
    }
    const devices = devicesOf(answer.result);
    this.show(id, devices);
    state.isLoadComplete = true;
    this.search.forget();
    live.requestedDeviceCount += devices.length;
    // Most devices answer at once: their tiles need not wait for the tick.
    this.later(500, () => live.draw());
    this.later(3000, () => {
      live.settle(devices);
      live.draw();
    });
    this.checkProducts(id, devices);
    await this.subscribe(devices);
  }

  /** Takes the place of the tiles, whatever the search had left of them. */
  private show(id: string, devices: DeviceRecord[]): void {
    this.loaded = { id, devices };
    this.state.resultData = devices;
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
      if (!this.isOpen || request !== this.newest) return;
      since = performance.now();
    }
  }

  /** The speakers that this phone has been connected to. */
  private showLocalGroup(): Promise<void> {
    return this.showSpeakers(speakers());
  }

  /** A bin without a question: the speaker itself brings it back. */
  removeBlueDeviceLocalStorage(businessId: string): void {
    void this.showSpeakers(removeSpeaker(businessId));
  }

  private async showSpeakers(coming: Promise<DeviceRecord[] | undefined>): Promise<void> {
    const request = ++this.newest;
    const devices = await coming;
    if (!devices || !this.isOpen || request !== this.newest) return;
    const { state } = this;
    this.search.forget();
    state.dangQianFenLeiId = localGroupId;
    state.dangQianFenLeiName = localGroup().name;
    this.show(localGroupId, devices);
    state.isLoadComplete = true;
  }

  /** The strip knows the selected category by its name, and leaves it alone. */
  tapCategory(category: UserDeviceClassify): void {
    if (categoryName(category) !== this.state.dangQianFenLeiName) this.choose(category);
  }

  choose(category: UserDeviceClassify): void {
    this.state.isFenLeiXuanZeShow = false;
    live.requestedDeviceCount = 0;
    this.saveLocalClassfyStorage(category.businessId);
    void this.select(category);
  }

  /** Other screens hand back the category that they have put a device into. */
  readonly returnData = (category: UserDeviceClassify): void => {
    live.forgetReports();
    this.choose(category);
  };

  private saveLocalClassfyStorage(id: string): void {
    this.flatListToTop();
    void saveLastCategory(id);
  }

  private flatListToTop(): void {
    this.state.toTop++;
  }

  // What is to be seen

  /** The category itself, not only what a search has left of it. */
  get isEmpty(): boolean {
    return !this.state.resultData.length && !this.loaded.devices.length;
  }

  /** What the two switches of the menu leave to be seen. */
  isShown(record: DeviceRecord): boolean {
    const { showAll, showError } = this.state;
    if (showAll && !showError) return true;
    const now = live.of(record.macAddress);
    if (!now.online) return showAll;
    return !showError || checkDeviceError(record, now);
  }

  // Header, panel and menu

  xuanZeFenLeiShow(): void {
    if (this.state.isLoadComplete) this.state.isFenLeiXuanZeShow = !this.state.isFenLeiXuanZeShow;
    else this.toast(t('WODESHEBEI请等待设备加载完成后再切换分组'));
  }

  openPanel(): void {
    this.state.menuModalShow = false;
    this.xuanZeFenLeiShow();
  }

  openMenu(): void {
    if (this.state.isFenLeiXuanZeShow) this.xuanZeFenLeiShow();
    this.state.menuModalShow = true;
  }

  /** Every row of the menu closes it. */
  private fromMenu(act: () => void): void {
    this.state.menuModalShow = false;
    act();
  }
  openManagement(): void {
    this.fromMenu(() => this.place.navigate('SheBeiGuanLiScreen', { returnData: this.returnData }));
  }
  switchAll(): void {
    this.fromMenu(() => (this.state.showAll = !this.state.showAll));
  }
  switchError(): void {
    this.fromMenu(() => (this.state.showError = !this.state.showError));
  }

  openCategories(): void {
    this.place.navigate('FenLeiGuanLiScreen');
  }

  tianJiaSheBei(): void {
    globals.dangQainFenZuId = this.state.dangQianFenLeiId;
    globals.dangQainFenZuName = this.state.dangQianFenLeiName;
    this.place.navigate('TianJiaSheBeiScreen', { returnData: this.returnData });
  }

  yiDongSheBei(record: DeviceRecord): void {
    if (!this.phone) void this.moving.getSheBeiFenLei(record);
  }

  fenXiangRen({ shareUserPhone = '' }: DeviceRecord): void {
    this.state.dangQianSheBeiFenXiangRen = shareUserPhone;
    this.state.dangQianSheBeiFenXiangVisable = true;
  }

  // What a tap on a tile does

  openDevice(record: DeviceRecord): void {
    openDevice(this.place, record);
  }

  /** The device's own report turns the picture. A text that can't go out now must not go out later. */
  send(verb: string, mac: string, text: string): void {
    if (mqttClient.publish(verb + mac, text, 1, false)) live.awaitAnswer(mac);
    else console.log(`no broker for ${verb}${mac}`);
  }

  kaiGuan(mac: string, state: 0 | 1): void {
    const to = state === 1 ? 'close' : 'open';
    this.send('ServerProducerToClient', mac, `{"method":"operate","MAC":"${mac}","switch":"${to}"}`);
  }

  sheBeiSet(mac: string, method: string, value: number): void {
    mqttInit(() =>
      this.send('APPWT', mac, `{"method":"${method}","param":${value}, "time":${DateUtils.getTimeStamp()}}`),
    );
  }

  chaXunDianLiuDianYa(mac: string): void {
    const now = performance.now();
    if (now - this.dianJiPinLv <= refreshEvery) return this.toast(t('SC1000312'));
    this.dianJiPinLv = now;
    mqttInit(() => this.send('PowerRefresh', mac, refreshText(mac)));
  }
}

const localGroup = (): UserDeviceClassify => ({ businessId: localGroupId, name: t('WODESHEBEI我的蓝牙设备') });
