/**
 * The first rows of a settings page: the device's name, its model, and the firmware versions of the Wi-Fi module and of
 * the product behind it.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { joinTexts, t, type TextKey } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { asOptionalText } from '../../../shell/backEnd/records';
import { DeviceBinding } from '../binding/DeviceBinding';
import { followDeviceRenames } from '../binding/deviceFromParams';
import { isUpToDate, formatVersionCode, losesNetworkInUpgrade } from '../firmware/firmware';
import { wifiModuleMac } from '../link/commandTexts';
import { parseNumber } from '../readings/parseNumber';
import { parseShortText } from '../readings/readings';
import type { SettingsParams } from './params';
import type { SettingsRows, ValueRow } from './rows';

export interface ProductInfoOptions {
  labels: { model: TextKey; firmware: TextKey; wifi?: TextKey };
  /**
   * Which codes for the product's firmware have a version. "above100": codes up to 100 and the version 1.0.0 aren't
   * shown. "every": all codes are shown.
   */
  validFirmwareCodes: 'above100' | 'every';
  /** Whether the model also has a row if its code is unknown when the page opens. */
  alwaysShowsModel?: true;
  /** For products that usually don't report their firmware: it only has a row if its version is known. */
  hidesUnknownFirmware?: true;
  /** Requests that show no alert if the back end doesn't respond. */
  silentRequests?: readonly RequestName[];
  /** Runs when the device has been deleted and the app returns to the device list. */
  onDeleted?: () => void;
}
type RequestName = 'model' | 'latest' | 'rename';

/** The default options. They call the device a thermostat, even if it is another kind of controller. */
export const thermostatProductOptions: ProductInfoOptions = {
  labels: { model: 'WENDU温控器型号', firmware: 'WENDU温控器固件版本' },
  validFirmwareCodes: 'above100',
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
    private readonly options: ProductInfoOptions = thermostatProductOptions,
  ) {
    const { sheBeiBusinessId: businessId = '', nickName = '', isShare: share } = screen.params;
    const { guJianVersion = '', chanPinXingHao, chanPinGuJianVersion } = screen.params;
    this.binding = new DeviceBinding(screen, followDeviceRenames(screen, { businessId, nickName, share }), {
      networkErrorAlerts: { rename: this.hasNetworkErrorAlert('rename') },
      onRemoved: options.onDeleted,
    });
    this.state = observableState({
      /** The firmware version of the Wi-Fi module. */
      guJianVersion,
      /** The code of the product's model. */
      chanPinXingHao: parseShortText(chanPinXingHao) ?? '--',
      /** The name of the product's model. Empty until it is known. */
      chanPinXingHaoStr: '',
      /** The firmware version of the product, such as "1.0.9". */
      chanPinGuJianVersion: '--',
      /** The latest firmware version for the product. `undefined` until the back end responds, or if it knows none. */
      lastGuJianBanBen: undefined as string | undefined,
      /** The URL of the latest firmware for the product. */
      xiaZaiDiZhi: undefined as string | undefined,
    });
    this.applyFirmwareCode(chanPinGuJianVersion);
  }

  /** Shows the version for a reported firmware code of the product. Ignores invalid codes: see `validFirmwareCodes`. */
  applyFirmwareCode(value: unknown): void {
    const code = parseNumber(value);
    const version = formatVersionCode(code) ?? '--';
    const areAllCodesValid = this.options.validFirmwareCodes === 'every';
    const isValid = areAllCodesValid ? code >= 0 : code > 100 && version !== '1.0.0';
    if (isValid) this.state.chanPinGuJianVersion = version;
  }

  /** Handles a "returnversion" report. Doesn't add a missing "V" to the version. */
  applyVersionReport({ version }: Report): void {
    this.state.guJianVersion = asOptionalText(version) ?? this.state.guJianVersion;
  }

  /** Handles a "returnisonline" report. Adds a "V" to the version if it is missing. */
  applyOnlineReport({ isOnLine, version }: Report): void {
    const versionText = asOptionalText(version);
    if (isOnLine !== true || !versionText) return;
    this.state.guJianVersion = versionText.startsWith('V') ? versionText : `V${versionText}`;
  }

  /**
   * Loads the name of the product's model, then its latest firmware version. In the back end's configuration, the name
   * is stored under "GUJIANBANBEN" + the model's code, and the version under "GUJIANBANBEN" + the model's name.
   */
  async getChanPinXingHao(): Promise<void> {
    const name = await this.loadSysConfig('model', `GUJIANBANBEN${this.state.chanPinXingHao}`);
    if (name) this.getXingHaoGuJianInfo(name);
  }

  /**
   * Loads the latest firmware version of a model and its download URL. Pages that know the model's name call this
   * directly.
   */
  getXingHaoGuJianInfo(name: string): void {
    this.state.chanPinXingHaoStr = name;
    const loadInto = async (field: 'lastGuJianBanBen' | 'xiaZaiDiZhi', keyPrefix: string) => {
      this.state[field] = await this.loadSysConfig('latest', keyPrefix + name);
    };
    void loadInto('lastGuJianBanBen', 'GUJIANBANBEN');
    void loadInto('xiaZaiDiZhi', 'GJURL');
  }

  /** Loads a value from the back end's configuration. Uses the `result` of the response even if `success` is false. */
  private async loadSysConfig(request: RequestName, configKey: string): Promise<string | undefined> {
    const endpoint = { ...getSysConfig, networkErrorAlert: this.hasNetworkErrorAlert(request) };
    const { result } = await this.screen.loadWithRetries(endpoint, { configKey });
    return typeof result === 'string' ? result : undefined;
  }

  private hasNetworkErrorAlert(request: RequestName): boolean {
    return !this.options.silentRequests?.includes(request);
  }

  /** The device's name, for subpages: the name that the user has typed last, unless the back end has rejected it. */
  get nickName(): string {
    const { state, editedName, nickName } = this.binding;
    return editedName === state.rejectedName ? nickName : editedName;
  }

  /**
   * Already shows the name that the user types in the rename dialog, with the note "not saved" until the device has
   * this name.
   */
  createNameRow(): ValueRow {
    const { editedName: value, nickName, state } = this.binding;
    const detail = value === nickName ? undefined : t('未保存');
    const onPress = () => {
      state.isShowUpdateName = true;
    };
    return { kind: 'value', id: 'name', label: t('DIANYUAN产品名称'), detail, value, icon: 'edit', onPress };
  }

  /**
   * Warns that the device must be paired again after an upgrade of its Wi-Fi module. Only version V1.0.9 needs this.
   */
  createWifiWarningRow(): SettingsRows[number] {
    if (!losesNetworkInUpgrade(this.state.guJianVersion)) return false;
    return { kind: 'warning', id: 'wifi-warning', label: t('DIANYUANWIFI升级后设备会下线') };
  }

  /** Without `startUpgrade`, the row only shows the current version. */
  createWifiFirmwareRow(startUpgrade: (() => void) | undefined): ValueRow {
    const label = this.options.labels.wifi ?? 'DIANYUANWIFI模组固件版本';
    return createVersionRow('wifi', label, this.state.guJianVersion, this.screen.params.guJianBanBen, startUpgrade);
  }

  /** Shows "--" until the back end has returned the model's name. */
  createModelRow(): ValueRow | false {
    const { chanPinXingHao: code, chanPinXingHaoStr: value } = this.state;
    const { alwaysShowsModel, labels } = this.options;
    const isCodeKnown = code !== '--';
    if (!isCodeKnown && !alwaysShowsModel) return false;
    return { kind: 'value', id: 'model', label: t(labels.model), value: value || '--' };
  }

  /** Offers no upgrade while the current version is unknown. */
  createProductFirmwareRow(startUpgrade: () => void): ValueRow | false {
    const { chanPinGuJianVersion: current, lastGuJianBanBen } = this.state;
    const { hidesUnknownFirmware, labels } = this.options;
    const isKnown = current !== '--';
    if (!isKnown && hidesUnknownFirmware) return false;
    const latest = isKnown ? lastGuJianBanBen : undefined;
    return createVersionRow('firmware', labels.firmware, current, latest, startUpgrade);
  }

  createIpRow(): ValueRow {
    const { realIp, remoteIP } = this.screen.params;
    return { kind: 'value', id: 'ip', label: t('IP地址'), value: realIp || remoteIP || '--' };
  }

  /** Opens the upgrade screen of the Wi-Fi module, for pages that don't run this upgrade themselves. */
  openWifiUpgrade(): void {
    const { macAddress = '', guJianBanBen, guJianDownLoadUrl } = this.screen.params;
    const { nickName } = this;
    const { guJianVersion } = this.state;
    const params = { macAddress: wifiModuleMac(macAddress), nickName, guJianVersion, guJianBanBen, guJianDownLoadUrl };
    this.screen.navigation.navigate('WIFIFirmwareUpgradeScreen', params);
  }
}

/**
 * Shows the current version, or "--" if it isn't known. If `latest` is newer, also shows this version, and a tap runs
 * `onPress`. Without `latest` or `onPress`, shows only the current version.
 */
function createVersionRow(
  id: string,
  label: TextKey,
  currentVersion: string,
  latest: string | undefined,
  onPress: (() => void) | undefined,
): ValueRow {
  const row = { kind: 'value', id, label: t(label), detail: currentVersion || '--' } as const;
  if (!latest || !onPress) return row;
  return isUpToDate(currentVersion, latest)
    ? { ...row, value: t('DIANYUAN已是最新') }
    : { ...row, value: joinTexts(t('DIANYUAN最新'), latest), icon: 'upgrade', isHighlighted: true, onPress };
}
