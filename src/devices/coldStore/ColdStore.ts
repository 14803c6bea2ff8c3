/** The page of a cold store. Every command goes out whether it is online and powered or not. */
import { Screen, watched } from '../../navigation/Screen';
import { deviceOf } from '../kit/binding/deviceOf';
import { turn } from '../kit/line/turn';
import { aboutDevice, type ThermostatSettingsParams } from '../kit/settings/params';
import type { DeviceParams } from '../record';
import { ColdStoreLine } from './ColdStoreLine';
import { Entries } from './Entries';
import { historyOf } from './history';
import type { StageName } from './status';

const modeMethods = { cooling: 'c_mode', defrost: 'd_mode' };

export class IndexLengKu extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly line = new ColdStoreLine(this, this.device.macAddress);
  readonly entries = new Entries(this, this.line);
  readonly history = historyOf(this);
  /** What the open question would make of defrosting; nothing while none is asked. */
  readonly state = watched({ askedToDefrost: undefined as boolean | undefined });
  /** Whether each stage's button for the manual mode is lit. */
  readonly shouDongYanSe = watched({ cooling: false, defrost: false });

  protected override open() {
    this.place.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    this.entries.begin();
    this.line.link.open();
    this.beiJingJiaoTi('cooling');
    this.beiJingJiaoTi('defrost');
    void this.history.chaXunShuJu();
  }

  /** The manual button is lit while its run lasts, and blinks when that is over. */
  private beiJingJiaoTi(stage: StageName) {
    let blink = false;
    this.every(1000, () => {
      const { mode, counter } = this.line.state.status[stage];
      this.shouDongYanSe[stage] = mode === 0 && (counter ? true : (blink = !blink));
    });
  }

  setPower(on: 0 | 1): void {
    turn(this, this.line.state.status, 'power', on, () => this.line.paramSet('poweron', on));
  }

  setMode(stage: StageName, mode: number): void {
    this.line.paramSet(modeMethods[stage], mode);
  }

  askToSwitchDefrost(): void {
    const { defrostEnabled } = this.line.state.status;
    if (defrostEnabled !== undefined) this.state.askedToDefrost = !defrostEnabled;
  }

  confirmDefrost(): void {
    const on = this.state.askedToDefrost;
    this.state.askedToDefrost = undefined;
    if (on !== undefined) this.line.paramSet('def_sw', on ? 1 : 0);
  }

  openSchedule(): void {
    const { macAddress } = this.device;
    const kind = { isNewVersion: true, isGaoWen: false, unit: 'C', isCurrentVersion: true };
    this.place.navigate('FenDuanWenKongLengKuScreen', { macAddress, ...kind });
  }

  gengDuoCaoZuo(): void {
    const { zaiXian, status } = this.line.state;
    this.place.navigate('SheBeiCaoZuoIndexLengKuCaoZuoScreen', {
      ...aboutDevice(this.device),
      isShare: this.device.share,
      zaiXian,
      guJianVersion: this.device.guJianVersion ?? '',
      wenDuParam: Object.values(this.line.lists.status),
      chanPinXingHao: status.chanPinXingHao,
      chanPinGuJianVersion: status.chanPinGuJianVersion,
    } satisfies Omit<ThermostatSettingsParams, 'daoChuData'>);
  }
}
