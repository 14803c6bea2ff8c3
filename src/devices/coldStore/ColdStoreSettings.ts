/** The settings page of a cold store. */
import { Screen, observableState } from '../../navigation/Screen';
import { parseSwitch } from '../kit/readings/readings';
import { createUploadFrequencyRow, createCloudRecordsRow, createShareRow } from '../kit/settings/linkRows';
import { Notices } from '../kit/settings/Notices';
import type { ThermostatSettingsParams } from '../kit/settings/params';
import { ProductInfo } from '../kit/settings/ProductInfo';
import { type SettingsRows, createSection } from '../kit/settings/rows';
import { SettingsLink } from '../kit/settings/SettingsLink';
import { isStatusMethod, parseStatus } from './status';

/** The position in a "setting" report that says whether the device sends notices. */
const noticePosition = 2;

export class ColdStoreSettings extends Screen<ThermostatSettingsParams> {
  readonly state = observableState({
    /** Whether the device sends notices. `undefined` until it reports this. */
    notice: undefined as boolean | undefined,
  });
  readonly info = new ProductInfo(this);
  readonly notices = new Notices(this);
  readonly link: SettingsLink = new SettingsLink(this, this.info, {
    requestSettings: () => this.link.publishCommand('setting', ''),
    needsData: () => this.state.notice === undefined,
    onReport: (param, method) => {
      if (method === 'setting') this.state.notice = parseSwitch(param[noticePosition]);
      else if (isStatusMethod(method)) this.info.applyFirmwareCode(parseStatus(param).chanPinGuJianVersion);
    },
  });

  protected override onOpen() {
    this.link.open();
    void this.info.getChanPinXingHao();
    void this.notices.getDeviceInfo();
  }

  get rows(): SettingsRows {
    const { info, link } = this;
    return [
      createSection('DIANYUAN产品信息'),
      info.createNameRow(),
      info.createWifiWarningRow(),
      link.upgrades.createWifiFirmwareRow(),
      info.createModelRow(),
      link.upgrades.createProductFirmwareRow(),
      createSection('DIANYUAN产品设置'),
      createUploadFrequencyRow(this, 'SheBeiCaoZuoAliSlsLengKuPinCiScreen'),
      createCloudRecordsRow(this, 'SheBeiCaoZuoWenDu01RiZhiScreen', { wenDuDanWei: 'C' }),
      createShareRow(this),
      ...this.notices.createRows(this.state.notice, on => link.wenDuSheBeiSet('wechat', on ? '1' : '0')),
    ];
  }
}
