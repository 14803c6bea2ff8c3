/** The home screen of the app. It shows the devices of one category, and has buttons to operate them. */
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
import { askToConfirm } from '../kit/entry/askToConfirm';
import { formatRefreshQuery } from '../kit/link/commandTexts';
import { alertIfLost } from '../kit/link/alertIfLost';
import { PhoneSettingsPrompt } from '../kit/phone/PhoneSettingsPrompt';
import { type DeviceRecord, openDeviceScreen } from '../record';
import { Categories, type ReloadMode } from './Categories';
import { Devices } from './Devices';
import { liveDevices } from './liveDevices';
import { Menu } from './Menu';
import { MoveDeviceDialog } from './MoveDeviceDialog';
import { startBluetoothScan } from './startBluetoothScan';
import { Shares } from './Shares';
import { Speakers } from './Speakers';
import type { TileActions } from './tiles/tiles';

/** The time between two updates of the tiles with new reports, in ms. */
const redrawInterval = 2000;
/** The shortest time between two refreshes of a power meter, in ms. */
const minRefreshInterval = 5000;

export class DeviceList extends Screen implements TileActions {
  readonly devices = new Devices(this);
  readonly speakers = new Speakers(this.devices);
  readonly categories = new Categories(this, this.devices, this.speakers);
  readonly menu = new Menu();
  readonly shares = new Shares(() => this.categories.getAllUserDeviceClassify('selectClose'));
  readonly phoneSettingsPrompt = new PhoneSettingsPrompt();
  readonly moveDialog = new MoveDeviceDialog(this, {
    onCategoriesLoaded: categories => this.categories.setCategories(categories),
    onDeviceMoved: () => void this.categories.reloadDevices(),
    onCategoryCreated: () => void this.categories.getAllUserDeviceClassify('selectClose'),
  });
  /** The time of the last refresh of a power meter, from `performance.now()`. */
  private dianJiPinLv = -Infinity;
  /**
   * Whether the list was opened without a connection to the broker. Once connected, it needn't load the devices again.
   */
  private isWaitingForBroker = false;
  private timerCleanups: (() => void)[] = [];

  protected override onOpen(): void {
    const { devices, categories, menu, shares } = this;
    liveDevices.reset();
    this.addCleanup(() => liveDevices.reset());
    this.addCleanup(keyboard.onHidden(() => devices.search.searchDeviceOnJsArray()));
    this.addCleanup(() => mqttClient.removeListener('messageReceived', this.handleMessage));
    // New reports wait for the next regular redraw. If the screen changes earlier for another reason, show them then.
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
    this.listen('findnowstatus', mac => {
      if (mqttClient.isConnected()) liveDevices.queryStatus(mac);
    });
    this.listen('unanswered', key => {
      if (key === this.navigation.key) liveDevices.queryUnansweredDevices();
    });
    this.listen('tianJiaSheBei', () => this.tianJiaSheBei());
    void this.initialize();
  }

  /** Runs when the screen opens, and again when the user taps the retry page. */
  private async initialize(): Promise<void> {
    this.restartTimers();
    const isVisitor = await isVisitorSignedIn();
    if (!this.isOpen) return;
    if (isVisitor) return this.categories.setUpForVisitor();
    this.isWaitingForBroker = !mqttClient.isConnected();
    this.listenToBroker();
    await this.categories.getAllUserDeviceClassify('init');
  }

  /** Starts the regular redraws, and a Bluetooth scan as soon as the list has devices. */
  private restartTimers(): void {
    for (const stop of this.timerCleanups.splice(0)) stop();
    const stopScanTimer = this.runEvery(redrawInterval, () => {
      // The phone can only run one Bluetooth scan at a time, and a screen above this one may need it.
      const canScan = this.devices.state.resultData.length > 0 && this.navigation.isFocused();
      if (!canScan) return;
      stopScanTimer();
      void startBluetoothScan(this, this.phoneSettingsPrompt);
    });
    const stopRedrawTimer = this.runEvery(redrawInterval, () => {
      liveDevices.redrawChanged();
      liveDevices.checkHomeSupplies();
    });
    this.timerCleanups = [stopRedrawTimer, stopScanTimer];
  }

  /** Runs when the user taps the retry page. */
  retry(): void {
    this.devices.state.requestFail = false;
    void this.initialize();
  }

  // Connection to the broker

  /** Can be called repeatedly: the handler is never added twice. */
  private listenToBroker(): void {
    mqttClient.removeListener('messageReceived', this.handleMessage);
    mqttClient.on('messageReceived', this.handleMessage);
    if (mqttClient.isConnected()) this.shares.subscribeToNewShares();
    else mqttInit();
  }

  private readonly handleMessage = (message: Message): void => {
    if (!this.shares.handleIfNewShare(message)) liveDevices.handleMessage(message);
  };

  private onBrokerConnected(): void {
    liveDevices.onReconnect();
    if (this.isWaitingForBroker) {
      this.isWaitingForBroker = false;
      liveDevices.forgetSubscriptions();
      this.listenToBroker();
    } else this.reload();
    // Don't wait for the back end. A device may have just got a command that waited for the connection, and the tile
    // shows the old state again if no reply arrives within three seconds.
    this.devices.subscribeLoadedCategory();
  }

  /** Loads the categories again, and queries all devices again. */
  private reload(mode?: ReloadMode): void {
    liveDevices.forgetSubscriptions();
    this.listenToBroker();
    void this.categories.getAllUserDeviceClassify(mode);
  }

  // Header buttons, and other screens

  toggleCategoryPanel(): void {
    this.menu.close();
    this.categories.xuanZeFenLeiShow();
  }

  openMenu(): void {
    if (this.categories.state.isFenLeiXuanZeShow) this.categories.xuanZeFenLeiShow();
    this.menu.open();
  }

  openDeviceManagement(): void {
    this.menu.close();
    this.navigation.navigate('SheBeiGuanLiScreen', { returnData: this.returnData });
  }

  openCategoryManagement(): void {
    this.navigation.navigate('FenLeiGuanLiScreen');
  }

  /** Opens the screen for adding a device. The selected category is the default for the new device. */
  tianJiaSheBei(): void {
    const { dangQianFenLeiId, dangQianFenLeiName } = this.categories.state;
    globals.dangQainFenZuId = dangQianFenLeiId;
    globals.dangQainFenZuName = dangQianFenLeiName;
    this.navigation.navigate('TianJiaSheBeiScreen', { returnData: this.returnData });
  }

  /** Other screens call this to show a category, for example after they have added a device to it. */
  readonly returnData = (category: UserDeviceClassify): void => {
    liveDevices.forgetReports();
    this.categories.switchToCategory(category);
  };

  // Actions of the tiles. `TileActions` describes them.

  openDevice(record: DeviceRecord): void {
    openDeviceScreen(this.navigation, record);
  }

  yiDongSheBei(record: DeviceRecord): void {
    if (!this.categories.isVisitor) void this.moveDialog.getSheBeiFenLei(record);
  }
  fenXiangRen(record: DeviceRecord): void {
    this.shares.fenXiangRen(record);
  }
  removeBlueDeviceLocalStorage(businessId: string): void {
    this.speakers.removeBlueDeviceLocalStorage(businessId);
  }

  askToConfirm(question: string, onConfirm: () => void): void {
    askToConfirm(this, question, onConfirm);
  }

  sendCommand(topicPrefix: string, mac: string, formatText: () => string): void {
    const send = () => {
      if (mqttClient.publish(topicPrefix + mac, formatText())) liveDevices.expectReply(mac);
    };
    alertIfLost(() => mqttInit(send));
  }

  kaiGuan(mac: string, currentState: 0 | 1): void {
    const switchTo = currentState === 1 ? 'close' : 'open';
    this.sendCommand('ServerProducerToClient', mac, () => `{"method":"operate","MAC":"${mac}","switch":"${switchTo}"}`);
  }

  sheBeiSet(mac: string, method: string, value: number): void {
    this.sendCommand('APPWT', mac, () => `{"method":"${method}","param":${value}, "time":${DateUtils.getTimeStamp()}}`);
  }

  chaXunDianLiuDianYa(mac: string): void {
    const now = performance.now();
    if (now - this.dianJiPinLv <= minRefreshInterval) return this.toast(t('SC1000312'));
    this.dianJiPinLv = now;
    this.sendCommand('PowerRefresh', mac, () => formatRefreshQuery(mac));
  }
}
