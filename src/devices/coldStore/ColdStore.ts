/** The page of a cold store. Every command goes out whether it is online and powered or not. */
import { Screen, observableState } from '../../navigation/Screen';
import { deviceOf } from '../kit/binding/deviceOf';
import { setOptimistically } from '../kit/link/setOptimistically';
import { deviceSettingsParams, type ThermostatSettingsParams } from '../kit/settings/params';
import type { DeviceParams } from '../record';
import { ColdStoreLink } from './ColdStoreLink';
import { Entries } from './Entries';
import { createHistory } from './history';
import type { StageName } from './status';

const modeMethods = { cooling: 'c_mode', defrost: 'd_mode' };

export class ColdStore extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly link = new ColdStoreLink(this, this.device.macAddress);
  readonly entries = new Entries(this, this.link);
  readonly history = createHistory(this);
  /** What the open question would make of defrosting; nothing while none is asked. */
  readonly state = observableState({ defrostToConfirm: undefined as boolean | undefined });
  /** Whether each stage's button for the manual mode is lit. */
  readonly shouDongYanSe = observableState({ cooling: false, defrost: false });

  protected override onOpen() {
    this.navigation.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    this.entries.start();
    this.link.deviceLink.open();
    this.beiJingJiaoTi('cooling');
    this.beiJingJiaoTi('defrost');
    void this.history.chaXunShuJu();
  }

  /** The manual button is lit while its run lasts, and blinks when that is over. */
  private beiJingJiaoTi(stage: StageName) {
    let blink = false;
    this.runEvery(1000, () => {
      const { mode, counter } = this.link.state.status[stage];
      this.shouDongYanSe[stage] = mode === 0 && (counter ? true : (blink = !blink));
    });
  }

  setPower(on: 0 | 1): void {
    setOptimistically(this, this.link.state.status, 'power', on, () => this.link.paramSet('poweron', on));
  }

  setMode(stage: StageName, mode: number): void {
    this.link.paramSet(modeMethods[stage], mode);
  }

  askToToggleDefrost(): void {
    const { isDefrostEnabled } = this.link.state.status;
    if (isDefrostEnabled !== undefined) this.state.defrostToConfirm = !isDefrostEnabled;
  }

  confirmDefrost(): void {
    const isEnabled = this.state.defrostToConfirm;
    this.state.defrostToConfirm = undefined;
    if (isEnabled !== undefined) this.link.paramSet('def_sw', isEnabled ? 1 : 0);
  }

  openSchedule(): void {
    const { macAddress } = this.device;
    const scheduleOptions = { isNewVersion: true, isGaoWen: false, unit: 'C', isCurrentVersion: true };
    this.navigation.navigate('FenDuanWenKongLengKuScreen', { macAddress, ...scheduleOptions });
  }

  gengDuoCaoZuo(): void {
    const { zaiXian, status } = this.link.state;
    this.navigation.navigate('SheBeiCaoZuoIndexLengKuCaoZuoScreen', {
      ...deviceSettingsParams(this.device),
      isShare: this.device.share,
      zaiXian,
      guJianVersion: this.device.guJianVersion ?? '',
      wenDuParam: Object.values(this.link.lists.status),
      chanPinXingHao: status.chanPinXingHao,
      chanPinGuJianVersion: status.chanPinGuJianVersion,
    } satisfies Omit<ThermostatSettingsParams, 'daoChuData'>);
  }
}
