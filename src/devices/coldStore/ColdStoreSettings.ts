/** A cold store's settings page. The page below learns nothing from it. */
import { Screen, observableState } from '../../navigation/Screen';
import { isOn } from '../kit/readings/readings';
import { frequencyRow, recordsRow, shareRow } from '../kit/settings/links';
import { Notices } from '../kit/settings/Notices';
import type { SettingsParams } from '../kit/settings/params';
import { ProductInfo, thermostatProduct } from '../kit/settings/ProductInfo';
import { gap, type SettingsRows, section } from '../kit/settings/rows';
import { SettingsLink } from '../kit/settings/SettingsLink';
import { isStatusMethod, parseStatus } from './status';

export class ColdStoreSettings extends Screen<SettingsParams> {
  readonly state = observableState({ notice: undefined as boolean | undefined });
  readonly info = new ProductInfo(this, thermostatProduct);
  readonly notices = new Notices(this);
  readonly link: SettingsLink = new SettingsLink(this, this.info, {
    requestSettings: () => this.link.publishCommand('setting', ''),
    needsData: () => this.state.notice === undefined,
    onReport: (param, method) => {
      if (method === 'setting') this.state.notice = isOn(param[2]);
      else if (isStatusMethod(method)) this.info.applyFirmwareCode(parseStatus(param).chanPinGuJianVersion);
    },
    withoutTimeoutToast: true,
  });

  protected override onOpen() {
    this.link.open();
    void this.info.getChanPinXingHao();
    void this.notices.getDeviceInfo();
  }

  get rows(): SettingsRows {
    const { info, link } = this;
    return [
      section('DIANYUAN产品信息'),
      info.nameRow(),
      info.wifiWarningRow(),
      link.upgrades.wifiRow(),
      info.modelRow(),
      link.upgrades.firmwareRow(),
      section('DIANYUAN产品设置'),
      ...this.notices.rows(this.state.notice, on => link.wenDuSheBeiSet('wechat', on ? '1' : '0')),
      gap('links'),
      frequencyRow(this, 'SheBeiCaoZuoAliSlsLengKuPinCiScreen'),
      recordsRow(this, 'SheBeiCaoZuoWenDu01RiZhiScreen', { wenDuDanWei: 'C' }),
      shareRow(this),
    ];
  }
}
