/** A cold store's settings page. The page below learns nothing from it. */
import { Screen, watched } from '../../navigation/Screen';
import { isOn } from '../kit/readings/readings';
import { frequencyRow, recordsRow, shareRow } from '../kit/settings/links';
import { Notices } from '../kit/settings/Notices';
import type { SettingsParams } from '../kit/settings/params';
import { ProductInfo, thermostatProduct } from '../kit/settings/ProductInfo';
import { gap, type Rows, section } from '../kit/settings/rows';
import { SettingsLine } from '../kit/settings/SettingsLine';
import { isStatus, statusOf } from './status';

export class ColdStoreSettings extends Screen<SettingsParams> {
  readonly state = watched({ notice: undefined as boolean | undefined });
  readonly info = new ProductInfo(this, thermostatProduct);
  readonly notices = new Notices(this);
  readonly line: SettingsLine = new SettingsLine(this, this.info, {
    ask: () => this.line.tell('setting', ''),
    lacks: () => this.state.notice === undefined,
    reported: (param, method) => {
      if (method === 'setting') this.state.notice = isOn(param[2]);
      else if (isStatus(method)) this.info.firmwareReported(statusOf(param).chanPinGuJianVersion);
    },
    silent: true,
  });

  protected override open() {
    this.line.open();
    void this.info.getChanPinXingHao();
    void this.notices.getDeviceInfo();
  }

  get rows(): Rows {
    const { info, line } = this;
    return [
      section('DIANYUAN产品信息'),
      info.nameRow(),
      info.wifiWarning(),
      line.upgrades.wifiRow(),
      info.modelRow(),
      line.upgrades.firmwareRow(),
      section('DIANYUAN产品设置'),
      ...this.notices.rows(this.state.notice, on => line.wenDuSheBeiSet('wechat', on ? '1' : '0')),
      gap('links'),
      frequencyRow(this, 'SheBeiCaoZuoAliSlsLengKuPinCiScreen'),
      recordsRow(this, 'SheBeiCaoZuoWenDu01RiZhiScreen', { wenDuDanWei: 'C' }),
      shareRow(this),
    ];
  }
}
