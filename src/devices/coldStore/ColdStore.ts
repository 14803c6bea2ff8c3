/** The screen of a cold store. It sends commands even if the device is switched off. */
import { Screen, observableState } from '../../navigation/Screen';
import { deviceFromParams } from '../kit/binding/deviceFromParams';
import { setOptimistically } from '../kit/link/setOptimistically';
import { createDeviceSettingsParams, type ThermostatSettingsParams } from '../kit/settings/params';
import type { DeviceParams } from '../record';
import { ColdStoreLink } from './ColdStoreLink';
import { ValueEditor } from './ValueEditor';
import { createHistory } from './history';
import { manualMode, type StageName } from './status';

const modeMethods = { cooling: 'c_mode', defrost: 'd_mode' };

export class ColdStore extends Screen<DeviceParams> {
  readonly device = deviceFromParams(this);
  readonly link = new ColdStoreLink(this, this.device.macAddress);
  readonly editor = new ValueEditor(this, this.link);
  readonly history = createHistory(this);
  readonly state = observableState({
    /** The state that defrosting gets if the user confirms the dialog. `undefined` while the dialog is closed. */
    defrostToConfirm: undefined as boolean | undefined,
  });
  /** "Manual color": whether the button for the manual mode is highlighted. */
  readonly shouDongYanSe = observableState({ cooling: false, defrost: false });

  protected override onOpen() {
    this.setHeaderAction(() => this.gengDuoCaoZuo());
    this.editor.startListening();
    this.link.broker.open();
    this.beiJingJiaoTi('cooling');
    this.beiJingJiaoTi('defrost');
    void this.history.chaXunShuJu();
  }

  /**
   * "Alternate the background": highlights the button for the manual mode while this mode is on. The button blinks
   * while no manual run is in progress.
   */
  private beiJingJiaoTi(stage: StageName) {
    let isBlinkOn = false;
    this.runEvery(1000, () => {
      const { mode, counter } = this.link.state.status[stage];
      const isManualMode = mode === manualMode;
      const isRunInProgress = Boolean(counter);
      if (isManualMode && !isRunInProgress) isBlinkOn = !isBlinkOn;
      this.shouDongYanSe[stage] = isManualMode && (isRunInProgress || isBlinkOn);
    });
  }

  setPower(on: 0 | 1): void {
    setOptimistically(this, this.link.state.status, 'power', on, () => this.link.paramSet('poweron', on));
  }

  setMode(stage: StageName, mode: number): void {
    this.link.paramSet(modeMethods[stage], mode);
    this.link.busy.keepUntil(() => this.link.state.status[stage].mode === mode);
  }

  askToToggleDefrost(): void {
    const { isDefrostEnabled } = this.link.state.status;
    if (isDefrostEnabled !== undefined) this.state.defrostToConfirm = !isDefrostEnabled;
  }

  confirmDefrost(): void {
    const isEnabled = this.state.defrostToConfirm;
    this.state.defrostToConfirm = undefined;
    if (isEnabled === undefined) return;
    this.link.paramSet('def_sw', isEnabled ? 1 : 0);
    this.link.busy.keepUntil(() => this.link.state.status.isDefrostEnabled === isEnabled);
  }

  openSchedule(): void {
    const { macAddress } = this.device;
    const scheduleOptions = { isNewVersion: true, isGaoWen: false, unit: 'C', isCurrentVersion: true };
    this.navigation.navigate('FenDuanWenKongLengKuScreen', { macAddress, ...scheduleOptions });
  }

  /** "More operations": opens the settings page. */
  gengDuoCaoZuo(): void {
    const { zaiXian, status } = this.link.state;
    this.navigation.navigate('SheBeiCaoZuoIndexLengKuCaoZuoScreen', {
      ...createDeviceSettingsParams(this.device),
      isShare: this.device.share,
      zaiXian,
      guJianVersion: this.device.guJianVersion ?? '',
      wenDuParam: Object.values(this.link.reportedLists.status),
      chanPinXingHao: status.chanPinXingHao,
      chanPinGuJianVersion: status.chanPinGuJianVersion,
    } satisfies Omit<ThermostatSettingsParams, 'daoChuData'>);
  }
}
