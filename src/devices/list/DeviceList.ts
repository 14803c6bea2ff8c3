/** The home of the app: the devices of one category at a time, what they say, and what can be done to them from here. */
import { reaction } from 'mobx';

import type { UserDeviceClassify } from '../../accounts/categories';
import { isVisitorSignedIn } from '../../accounts/session';
import { Screen } from '../../navigation/Screen';
import { keyboard } from '../../platform/input/keyboard';
import { DateUtils } from '../../shell/dates';
import { globals } from '../../shell/globals';
import { t } from '../../shell/i18n';
import { mqttClient, mqttInit } from '../../shell/links/mqtt';
import type { Message } from '../../shell/links/mqttConnection';
import { refreshText } from '../kit/line/texts';
import { sayIfLost } from '../kit/line/sayIfLost';
import { SettingsQuestion } from '../kit/phone/SettingsQuestion';
import { type DeviceRecord, openDevice } from '../record';
import { Categories, type Mode } from './Categories';
import { Devices } from './Devices';
import { live } from './live';
import { Menu } from './Menu';
import { MoveDevice } from './MoveDevice';
import { startBluetoothScan } from './powerSuppliesNearby';
import { Shares } from './Shares';
import { Speakers } from './Speakers';
import type { TileActions } from './tiles/tiles';

const redrawEvery = 2000;
/** Between two questions to a meter. */
const refreshEvery = 5000;

export class DeviceList extends Screen implements TileActions {
  readonly devices = new Devices(this);
  readonly speakers = new Speakers(this.devices);
  readonly categories = new Categories(this, this.devices, this.speakers);
  readonly menu = new Menu();
  readonly shares = new Shares(() => this.categories.getAllUserDeviceClassify('selectClose'));
  readonly question = new SettingsQuestion();
  readonly moving = new MoveDevice(this, {
    categoriesCame: categories => this.categories.came(categories),
    deviceMoved: () => void this.categories.showDevices(),
    categoryMade: () => void this.categories.getAllUserDeviceClassify('selectClose'),
  });
  /** When a meter was last asked by hand. */
  private dianJiPinLv = -Infinity;
  /** The list has come before the broker: what it shows is new when the broker follows. */
  private isAhead = false;
  private timers: (() => void)[] = [];

  protected override open(): void {
    const { devices, categories, menu, shares } = this;
    live.start();
    this.own(keyboard.onGone(() => devices.search.searchDeviceOnJsArray()));
    this.own(() => mqttClient.removeListener('messageReceived', this.hear));
    // Reports wait for the next tick, but whatever else is drawn shows them too.
    const drawing = reaction(
      () => [devices, devices.search, categories, menu, shares].map(({ state }) => ({ ...state })),
      () => live.draw(),
    );
    this.own(drawing);
    this.listen('mqttChongLian', () => this.connected());
    this.listen('refSheBeiFenLei', () => this.reload());
    this.listen('renamed', named => devices.takeName(named));
    this.listen('refSheBeiFenLeiShanChuFenLei', () => this.reload('init'));
    this.listen('refGetSheBeiFenLei', () => void categories.getAllUserDeviceClassify('selectClose'));
    this.listen('findnowstatus', mac => mqttClient.isConnected() && live.askStatus(mac));
    this.listen('unanswered', key => key === this.place.key && live.askAwaited());
    this.listen('tianJiaSheBei', () => this.tianJiaSheBei());
    void this.startUp();
  }

  /** From the retry page it runs once more. */
  private async startUp(): Promise<void> {
    for (const stop of this.timers.splice(0)) stop();
    const scan = this.every(redrawEvery, () => {
      // The phone has one scan, and a screen above may be using it.
      if (!this.devices.state.resultData.length || !this.place.isInFront()) return;
      scan();
      void startBluetoothScan(this, this.question);
    });
    this.timers = [this.every(redrawEvery, () => live.draw()), scan];
    const visitor = await isVisitorSignedIn();
    if (!this.isOpen) return;
    if (visitor) return this.categories.beginAsVisitor();
    this.isAhead = !mqttClient.isConnected();
    this.listenToBroker();
    await this.categories.getAllUserDeviceClassify('init');
  }

  retry(): void {
    this.devices.state.requestFail = false;
    void this.startUp();
  }

  // The broker

  /** The screen's own handler takes the place of its earlier one. */
  private listenToBroker(): void {
    mqttClient.removeListener('messageReceived', this.hear);
    mqttClient.on('messageReceived', this.hear);
    if (mqttClient.isConnected()) this.shares.subscribe();
    else mqttInit();
  }

  private readonly hear = (message: Message): void => {
    if (!this.shares.hear(message)) live.hear(message);
  };

  private connected(): void {
    if (!this.isAhead) return this.reload();
    this.isAhead = false;
    live.forgetSubscribed();
    this.listenToBroker();
    this.devices.subscribeLoaded();
  }

  /** Whatever may have changed: everything is asked again. */
  private reload(mode?: Mode): void {
    live.forgetSubscribed();
    this.listenToBroker();
    void this.categories.getAllUserDeviceClassify(mode);
  }

  // The ways to other screens, and the buttons in the header

  openPanel(): void {
    this.menu.close();
    this.categories.xuanZeFenLeiShow();
  }

  openMenu(): void {
    if (this.categories.state.isFenLeiXuanZeShow) this.categories.xuanZeFenLeiShow();
    this.menu.open();
  }

  openManagement(): void {
    this.menu.close();
    this.place.navigate('SheBeiGuanLiScreen', { returnData: this.returnData });
  }

  openCategories(): void {
    this.place.navigate('FenLeiGuanLiScreen');
  }

  tianJiaSheBei(): void {
    const { dangQianFenLeiId, dangQianFenLeiName } = this.categories.state;
    globals.dangQainFenZuId = dangQianFenLeiId;
    globals.dangQainFenZuName = dangQianFenLeiName;
    this.place.navigate('TianJiaSheBeiScreen', { returnData: this.returnData });
  }

  /** Other screens hand back the category that they have put a device into. */
  readonly returnData = (category: UserDeviceClassify): void => {
    live.forgetReports();
    this.categories.choose(category);
  };

  // What a tap on a tile does

  openDevice(record: DeviceRecord): void {
    openDevice(this.place, record);
  }

  yiDongSheBei(record: DeviceRecord): void {
    if (!this.categories.isVisitor) void this.moving.getSheBeiFenLei(record);
  }
  fenXiangRen(record: DeviceRecord): void {
    this.shares.fenXiangRen(record);
  }
  removeBlueDeviceLocalStorage(businessId: string): void {
    this.speakers.removeBlueDeviceLocalStorage(businessId);
  }

  /**
   * The device's own report turns the picture. A text that can't go out now must not go out later, but whoever taps waits for
   * the broker: the next tap shall get through.
   */
  send(verb: string, mac: string, text: string): void {
    sayIfLost(() => {
      if (mqttClient.publish(verb + mac, text, 1, false)) return live.awaitAnswer(mac);
      console.log(`no broker for ${verb}${mac}`);
      mqttClient.hurry();
    });
  }

  kaiGuan(mac: string, state: 0 | 1): void {
    const to = state === 1 ? 'close' : 'open';
    this.send('ServerProducerToClient', mac, `{"method":"operate","MAC":"${mac}","switch":"${to}"}`);
  }

  sheBeiSet(mac: string, method: string, value: number): void {
    const text = () => `{"method":"${method}","param":${value}, "time":${DateUtils.getTimeStamp()}}`;
    sayIfLost(() => mqttInit(() => this.send('APPWT', mac, text())));
  }

  chaXunDianLiuDianYa(mac: string): void {
    const now = performance.now();
    if (now - this.dianJiPinLv <= refreshEvery) return this.toast(t('SC1000312'));
    this.dianJiPinLv = now;
    sayIfLost(() => mqttInit(() => this.send('PowerRefresh', mac, refreshText(mac))));
  }
}
