/** The first block of a settings page: the device's name, its model, its two firmwares, and its removal. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { joinTexts, t, type TextKey } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { asOptionalText } from '../../../shell/backEnd/records';
import { DeviceBinding } from '../binding/DeviceBinding';
import { followRenames } from '../binding/deviceOf';
import { isUpToDate, versionFromCode } from '../firmware/firmware';
import { wifiModuleMac } from '../link/commandTexts';
import { numberOf } from '../readings/numberOf';
import { textOf } from '../readings/readings';
import type { SettingsParams } from './params';
import type { SettingsRows, ValueRow } from './rows';

export interface ProductInfoOptions {
  labels: { model: TextKey; firmware: TextKey; wifi?: TextKey };
  /** "above100": a firmware code of 100 or less is none, and neither is 1.0.0. "every": all are shown, 1 as 0.1.1. */
  validFirmwareCodes: 'above100' | 'every';
  /** The model's row shows once its name is known, once its code is, or in any case. */
  showModelWhen: 'named' | 'coded' | 'always';
  /** Requests whose loss nobody is told of. */
  silentRequests?: readonly RequestName[];
  /** The device is deleted, and the way back to the list has begun. */
  onDeleted?: () => void;
}
type RequestName = 'model' | 'latest' | 'rename';

/** Thermostats, and the controllers that call themselves so. */
export const thermostatProduct: ProductInfoOptions = {
  labels: { model: 'WENDU温控器型号', firmware: 'WENDU温控器固件版本' },
  validFirmwareCodes: 'above100',
  showModelWhen: 'named',
};

const getSysConfig: Endpoint = {
  path: '/api/user/getSysConfig',
  query: ['configKey'],
  text: '{}',
  isUnencrypted: true,
};

export class ProductInfo {
  readonly state;
  readonly binding: DeviceBinding;

  constructor(
    private readonly screen: Screen<SettingsParams>,
    private readonly options: ProductInfoOptions,
  ) {
    const { sheBeiBusinessId: businessId = '', nickName = '', isShare: share } = screen.params;
    const { guJianVersion = '', chanPinXingHao, chanPinGuJianVersion } = screen.params;
    this.binding = new DeviceBinding(screen, followRenames(screen, { businessId, nickName, share }), {
      alertsOnFailure: { rename: this.alertsOnFailure('rename') },
      onRemoved: options.onDeleted,
    });
    this.state = observableState({
      /** The Wi-Fi module's firmware. */
      guJianVersion,
      /** The model's code, and its name. */
      chanPinXingHao: textOf(chanPinXingHao) ?? '--',
      chanPinXingHaoStr: '',
      /** The product's own firmware, dotted. */
      chanPinGuJianVersion: '--',
      /** The latest one and where to load it from: nothing until the back end has answered, or where it knows none. */
      lastGuJianBanBen: undefined as string | undefined,
      xiaZaiDiZhi: undefined as string | undefined,
    });
    this.applyFirmwareCode(chanPinGuJianVersion);
  }

  /** Takes the code of the product's firmware. What is none changes nothing. */
  applyFirmwareCode(value: unknown): void {
    const code = numberOf(value);
    if (this.options.validFirmwareCodes === 'every' ? code >= 0 : code > 100)
      this.state.chanPinGuJianVersion = versionFromCode(code) ?? '--';
  }

  /** Takes a report of "returnversion". The version stays as it was sent: without its "V" it sorts before all others. */
  applyVersionReport({ version }: Report): void {
    this.state.guJianVersion = asOptionalText(version) ?? this.state.guJianVersion;
  }

  /** Takes a report of "returnisonline", whose version gets its "V". */
  applyOnlineReport({ isOnLine, version }: Report): void {
    const text = asOptionalText(version);
    if (isOnLine === true && text) this.state.guJianVersion = text.startsWith('V') ? text : `V${text}`;
  }

  /** The same key gives a code's name, and a name's latest firmware. */
  async getChanPinXingHao(): Promise<void> {
    const name = await this.loadSysConfig('model', `GUJIANBANBEN${this.state.chanPinXingHao}`);
    if (name) this.getXingHaoGuJianInfo(name);
  }

  /** A page that knows the model's name by itself begins here. */
  getXingHaoGuJianInfo(name: string): void {
    this.state.chanPinXingHaoStr = name;
    const loadInto = async (field: 'lastGuJianBanBen' | 'xiaZaiDiZhi', key: string) => {
      this.state[field] = await this.loadSysConfig('latest', key + name);
    };
    void loadInto('lastGuJianBanBen', 'GUJIANBANBEN');
    void loadInto('xiaZaiDiZhi', 'GJURL');
  }

  /** Whatever the answer says of its success. */
  private async loadSysConfig(request: RequestName, configKey: string): Promise<string | undefined> {
    const endpoint = { ...getSysConfig, alertOnFailure: this.alertsOnFailure(request) };
    const { result } = await this.screen.loadAnswer(endpoint, { configKey });
    return typeof result === 'string' ? result : undefined;
  }

  private alertsOnFailure(request: RequestName): boolean {
    return !this.options.silentRequests?.includes(request);
  }

  /** The name that the screens above this page get: the typed one, but none that the back end has refused. */
  get nickName(): string {
    const { state, editedName, nickName } = this.binding;
    return editedName === state.refusedName ? nickName : editedName;
  }

  /** Follows every key in the rename dialog, and says when that is not the device's name. */
  nameRow(): ValueRow {
    const { editedName: value, nickName, state } = this.binding;
    const detail = value === nickName ? undefined : t('未保存');
    const onPress = () => void (state.isShowUpdateName = true);
    return { kind: 'value', id: 'name', label: t('DIANYUAN产品名称'), detail, value, icon: 'edit', onPress };
  }

  /** The one firmware of the Wi-Fi module that forgets its network when it is replaced. */
  wifiWarningRow(): SettingsRows[number] {
    const label = t('DIANYUANWIFI升级后设备会下线');
    return this.state.guJianVersion === 'V1.0.9' && { kind: 'warning', id: 'wifi-warning', label };
  }

  /** Without `upgrade` the row only says which firmware the module has. */
  wifiRow(startUpgrade: (() => void) | undefined): ValueRow {
    const label = this.options.labels.wifi ?? 'DIANYUANWIFI模组固件版本';
    return versionRow('wifi', label, this.state.guJianVersion, this.screen.params.guJianBanBen, startUpgrade);
  }

  modelRow(): ValueRow | false {
    const { chanPinXingHao: code, chanPinXingHaoStr: value } = this.state;
    const isShown = { named: code !== '--' && value !== '', coded: code !== '--', always: true }[
      this.options.showModelWhen
    ];
    return isShown && { kind: 'value', id: 'model', label: t(this.options.labels.model), value: value || '--' };
  }

  firmwareRow(startUpgrade: () => void): ValueRow | false {
    const { chanPinGuJianVersion: current, lastGuJianBanBen: latest } = this.state;
    const isShown = current !== '--' && (this.options.validFirmwareCodes === 'every' || current > '1.0.0');
    return isShown && versionRow('firmware', this.options.labels.firmware, current, latest, startUpgrade);
  }

  ipRow(): ValueRow {
    const { realIp, remoteIP } = this.screen.params;
    return { kind: 'value', id: 'ip', label: t('IP地址'), value: realIp || remoteIP || '--' };
  }

  /** For a page that leaves this upgrade to the screen that is made for it. */
  openWifiUpgrade(): void {
    const { macAddress = '', guJianBanBen, guJianDownLoadUrl } = this.screen.params;
    const { nickName } = this;
    const { guJianVersion } = this.state;
    const params = { macAddress: wifiModuleMac(macAddress), nickName, guJianVersion, guJianBanBen, guJianDownLoadUrl };
    this.screen.navigation.navigate('WIFIFirmwareUpgradeScreen', params);
  }
}

/** Whether a firmware is the latest, and which one is, is only said once somebody has told the latest. */
function versionRow(
  id: string,
  label: TextKey,
  detail: string,
  latest: string | undefined,
  onPress: (() => void) | undefined,
): ValueRow {
  const row = { kind: 'value', id, label: t(label), detail } as const;
  if (!latest || !onPress) return row;
  return isUpToDate(detail, latest)
    ? { ...row, value: t('DIANYUAN已是最新') }
    : { ...row, value: joinTexts(t('DIANYUAN最新'), latest), icon: 'upgrade', isHighlighted: true, onPress };
}
