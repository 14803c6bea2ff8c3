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
import type { Message } from '../../shell/links/MqttConnection';
import { refreshCommand } from '../kit/link/commandTexts';
import { alertIfLost } from '../kit/link/alertIfLost';
import { PhoneSettingsPrompt } from '../kit/phone/PhoneSettingsPrompt';
import { type DeviceRecord, openDevice } from '../record';
import { Categories, type ReloadMode } from './Categories';
import { Devices } from './Devices';
import { liveDevices } from './liveDevices';
import { Menu } from './Menu';
import { MoveDevice } from './MoveDevice';
import { startBluetoothScan } from './powerSuppliesNearby';
import { Shares } from './Shares';
import { Speakers } from './Speakers';
import type { TileActions } from './tiles/tiles';

const redrawInterval = 2000;
/** Between two questions to a meter. */
const minRefreshInterval = 5000;

export class DeviceList extends Screen implements TileActions {
  readonly devices = new Devices(this);
  readonly speakers = new Speakers(this.devices);
  readonly categories = new Categories(this, this.devices, this.speakers);
  readonly menu = new Menu();
  readonly shares = new Shares(() => this.categories.getAllUserDeviceClassify('selectClose'));
  readonly question = new PhoneSettingsPrompt();
  readonly moveDevice = new MoveDevice(this, {
    onCategories: categories => this.categories.setCategories(categories),
    onDeviceMoved: () => void this.categories.showDevices(),
    onCategoryCreated: () => void this.categories.getAllUserDeviceClassify('selectClose'),
  });
  /** When a meter was last asked by hand. */
  private dianJiPinLv = -Infinity;
  /** The list has come before the broker: what it shows is new when the broker follows. */
  private isWaitingForBroker = false;
  private stopTimers: (() => void)[] = [];

  protected override onOpen(): void {
    const { devices, categories, menu, shares } = this;
    liveDevices.start();
    this.addCleanup(keyboard.onHidden(() => devices.search.searchDeviceOnJsArray()));
    this.addCleanup(() => mqttClient.removeListener('messageReceived', this.handleMessage));
    // Reports wait for the next tick, but whatever else is drawn shows them too.
    const stopReaction = reaction(
      () => [devices, devices.search, categories, menu, shares].map(({ state }) => ({ ...state })),
      () => liveDevices.redrawChanged(),
    );
    this.addCleanup(stopReaction);
    this.listen('mqttChongLian', () => this.onBrokerConnected());
    this.listen('refSheBeiFenLei', () => this.reload());
    this.listen('renamed', renamedDevice => devices.applyNewName(renamedDevice));
    this.listen('refSheBeiFenLeiShanChuFenLei', () => this.reload('init'));
    this.listen('refGetSheBeiFenLei', () => void categories.getAllUserDeviceClassify('selectClose'));
    this.listen('findnowstatus', mac => mqttClient.isConnected() && liveDevices.queryStatus(mac));
    this.listen('unanswered', key => key === this.navigation.key && liveDevices.queryAwaitedDevices());
    this.listen('tianJiaSheBei', () => this.tianJiaSheBei());
    void this.startUp();
  }

  /** From the retry page it runs once more. */
  private async startUp(): Promise<void> {
    for (const stop of this.stopTimers.splice(0)) stop();
    const stopScanTimer = this.runEvery(redrawInterval, () => {
      // The phone has one scan, and a screen above may be using it.
      if (!this.devices.state.resultData.length || !this.navigation.isFocused()) return;
      stopScanTimer();
      void startBluetoothScan(this, this.question);
    });
    this.stopTimers = [this.runEvery(redrawInterval, () => liveDevices.redrawChanged()), stopScanTimer];
    const isVisitor = await isVisitorSignedIn();
    if (!this.isOpen) return;
    if (isVisitor) return this.categories.openAsVisitor();
    this.isWaitingForBroker = !mqttClient.isConnected();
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
    mqttClient.removeListener('messageReceived', this.handleMessage);
    mqttClient.on('messageReceived', this.handleMessage);
    if (mqttClient.isConnected()) this.shares.subscribe();
    else mqttInit();
  }

  private readonly handleMessage = (message: Message): void => {
    if (!this.shares.handleIfNewShare(message)) liveDevices.handleMessage(message);
  };

  private onBrokerConnected(): void {
    if (!this.isWaitingForBroker) return this.reload();
    this.isWaitingForBroker = false;
    liveDevices.forgetSubscriptions();
    this.listenToBroker();
    this.devices.subscribeLoadedCategory();
  }

  /** Whatever may have changed: everything is asked again. */
  private reload(mode?: ReloadMode): void {
    liveDevices.forgetSubscriptions();
    this.listenToBroker();
    void this.categories.getAllUserDeviceClassify(mode);
  }

  // The ways to other screens, and the buttons in the header

  toggleCategoryPanel(): void {
    this.menu.close();
    this.categories.xuanZeFenLeiShow();
  }

  openMenu(): void {
    if (this.categories.state.isFenLeiXuanZeShow) this.categories.xuanZeFenLeiShow();
    this.menu.open();
  }

  openManagement(): void {
    this.menu.close();
    this.navigation.navigate('SheBeiGuanLiScreen', { returnData: this.returnData });
  }

  openCategories(): void {
    this.navigation.navigate('FenLeiGuanLiScreen');
  }

  tianJiaSheBei(): void {
    const { dangQianFenLeiId, dangQianFenLeiName } = this.categories.state;
    globals.dangQainFenZuId = dangQianFenLeiId;
    globals.dangQainFenZuName = dangQianFenLeiName;
    this.navigation.navigate('TianJiaSheBeiScreen', { returnData: this.returnData });
  }

  /** Other screens hand back the category that they have put a device into. */
  readonly returnData = (category: UserDeviceClassify): void => {
    liveDevices.forgetReports();
    this.categories.choose(category);
  };

  // What a tap on a tile does

  openDevice(record: DeviceRecord): void {
    openDevice(this.navigation, record);
  }

  yiDongSheBei(record: DeviceRecord): void {
    if (!this.categories.isVisitor) void this.moveDevice.getSheBeiFenLei(record);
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
  send(topicPrefix: string, mac: string, text: string): void {
    alertIfLost(() => {
      if (mqttClient.publish(topicPrefix + mac, text, 1, false)) return liveDevices.awaitAnswer(mac);
      console.log(`no broker for ${topicPrefix}${mac}`);
      mqttClient.skipDelay();
    });
  }

  kaiGuan(mac: string, state: 0 | 1): void {
    const switchTo = state === 1 ? 'close' : 'open';
    this.send('ServerProducerToClient', mac, `{"method":"operate","MAC":"${mac}","switch":"${switchTo}"}`);
  }

  sheBeiSet(mac: string, method: string, value: number): void {
    const formatCommand = () => `{"method":"${method}","param":${value}, "time":${DateUtils.getTimeStamp()}}`;
    alertIfLost(() => mqttInit(() => this.send('APPWT', mac, formatCommand())));
  }

  chaXunDianLiuDianYa(mac: string): void {
    const now = performance.now();
    if (now - this.dianJiPinLv <= minRefreshInterval) return this.toast(t('SC1000312'));
    this.dianJiPinLv = now;
    alertIfLost(() => mqttInit(() => this.send('PowerRefresh', mac, refreshCommand(mac))));
  }
}
