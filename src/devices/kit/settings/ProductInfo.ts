/** The first block of a settings page: the device's name, its model, its two firmwares, and its removal. */
import { type Screen, watched } from '../../../navigation/Screen';
import { joined, t, type TextKey } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { maybeText } from '../../../shell/backEnd/records';
import { DeviceBinding } from '../binding/DeviceBinding';
import { followed } from '../binding/deviceOf';
import { isUpToDate, versionOfCode } from '../firmware/firmware';
import { moduleAddress } from '../line/texts';
import { numberOf } from '../readings/numberOf';
import { textOf } from '../readings/readings';
import type { SettingsParams } from './params';
import type { Rows, ValueRow } from './rows';

export interface ProductPlan {
  labels: { model: TextKey; firmware: TextKey; wifi?: TextKey };
  /** "above100": a firmware code of 100 or less is none, and neither is 1.0.0. "every": all are shown, 1 as 0.1.1. */
  codes: 'above100' | 'every';
  /** The model's row shows once its name is known, once its code is, or in any case. */
  model: 'named' | 'coded' | 'always';
  /** Requests whose loss nobody is told of. */
  quiet?: readonly Request[];
  /** The device is deleted, and the way back to the list has begun. */
  deleted?: () => void;
}
type Request = 'model' | 'latest' | 'rename';

/** Thermostats, and the controllers that call themselves so. */
export const thermostatProduct: ProductPlan = {
  labels: { model: 'WENDU温控器型号', firmware: 'WENDU温控器固件版本' },
  codes: 'above100',
  model: 'named',
};

const getSysConfig: Endpoint = { path: '/api/user/getSysConfig', query: ['configKey'], text: '{}', plain: true };

export class ProductInfo {
  readonly state;
  readonly binding: DeviceBinding;

  constructor(
    private readonly screen: Screen<SettingsParams>,
    private readonly plan: ProductPlan,
  ) {
    const { sheBeiBusinessId: businessId = '', nickName = '', isShare: share } = screen.params;
    const { guJianVersion = '', chanPinXingHao, chanPinGuJianVersion } = screen.params;
    this.binding = new DeviceBinding(screen, followed(screen, { businessId, nickName, share }), {
      alerts: { rename: this.alertsOf('rename') },
      removed: plan.deleted,
    });
    this.state = watched({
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
    this.firmwareReported(chanPinGuJianVersion);
  }

  /** Takes the code of the product's firmware. What is none changes nothing. */
  firmwareReported(value: unknown): void {
    const code = numberOf(value);
    if (this.plan.codes === 'every' ? code >= 0 : code > 100)
      this.state.chanPinGuJianVersion = versionOfCode(code) ?? '--';
  }

  /** Takes a report of "returnversion". The version stays as it was sent: without its "V" it sorts before all others. */
  versionReported({ version }: Report): void {
    this.state.guJianVersion = maybeText(version) ?? this.state.guJianVersion;
  }

  /** Takes a report of "returnisonline", whose version gets its "V". */
  onlineReported({ isOnLine, version }: Report): void {
    const text = maybeText(version);
    if (isOnLine === true && text) this.state.guJianVersion = text.startsWith('V') ? text : `V${text}`;
  }

  /** The same key gives a code's name, and a name's latest firmware. */
  async getChanPinXingHao(): Promise<void> {
    const name = await this.lookUp('model', `GUJIANBANBEN${this.state.chanPinXingHao}`);
    if (name) this.getXingHaoGuJianInfo(name);
  }

  /** A page that knows the model's name by itself begins here. */
  getXingHaoGuJianInfo(name: string): void {
    this.state.chanPinXingHaoStr = name;
    const into = async (field: 'lastGuJianBanBen' | 'xiaZaiDiZhi', key: string) => {
      this.state[field] = await this.lookUp('latest', key + name);
    };
    void into('lastGuJianBanBen', 'GUJIANBANBEN');
    void into('xiaZaiDiZhi', 'GJURL');
  }

  /** Whatever the answer says of its success. */
  private async lookUp(request: Request, configKey: string): Promise<string | undefined> {
    const endpoint = { ...getSysConfig, alerts: this.alertsOf(request) };
    const { result } = await this.screen.askToRead(endpoint, { configKey });
    return typeof result === 'string' ? result : undefined;
  }

  private alertsOf(request: Request): boolean {
    return !this.plan.quiet?.includes(request);
  }

  /** The name that the screens above this page get: the typed one, but none that the back end has refused. */
  get nickName(): string {
    const { state, offeredName, nickName } = this.binding;
    return offeredName === state.refusedName ? nickName : offeredName;
  }

  /** Follows every key in the rename dialog, and says when that is not the device's name. */
  nameRow(): ValueRow {
    const { offeredName: value, nickName, state } = this.binding;
    const detail = value === nickName ? undefined : t('未保存');
    const onPress = () => void (state.isShowUpdateName = true);
    return { kind: 'value', id: 'name', label: t('DIANYUAN产品名称'), detail, value, picture: 'edit', onPress };
  }

  /** The one firmware of the Wi-Fi module that forgets its network when it is replaced. */
  wifiWarning(): Rows[number] {
    const label = t('DIANYUANWIFI升级后设备会下线');
    return this.state.guJianVersion === 'V1.0.9' && { kind: 'warning', id: 'wifi-warning', label };
  }

  /** Without `upgrade` the row only says which firmware the module has. */
  wifiRow(upgrade: (() => void) | undefined): ValueRow {
    const label = this.plan.labels.wifi ?? 'DIANYUANWIFI模组固件版本';
    return versionRow('wifi', label, this.state.guJianVersion, this.screen.params.guJianBanBen, upgrade);
  }

  modelRow(): ValueRow | false {
    const { chanPinXingHao: code, chanPinXingHaoStr: value } = this.state;
    const shown = { named: code !== '--' && value !== '', coded: code !== '--', always: true }[this.plan.model];
    return shown && { kind: 'value', id: 'model', label: t(this.plan.labels.model), value: value || '--' };
  }

  firmwareRow(upgrade: () => void): ValueRow | false {
    const { chanPinGuJianVersion: current, lastGuJianBanBen: latest } = this.state;
    const shown = current !== '--' && (this.plan.codes === 'every' || current > '1.0.0');
    return shown && versionRow('firmware', this.plan.labels.firmware, current, latest, upgrade);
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
    const params = { macAddress: moduleAddress(macAddress), nickName, guJianVersion, guJianBanBen, guJianDownLoadUrl };
    this.screen.place.navigate('WIFIFirmwareUpgradeScreen', params);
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
    : { ...row, value: joined(t('DIANYUAN最新'), latest), picture: 'upgrade', offer: true, onPress };
}
