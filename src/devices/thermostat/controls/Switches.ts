/** The controls of a thermostat that send a choice, or the opposite of what the device has reported. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { toggleOptimistically, setOptimistically } from '../../kit/link/setOptimistically';
import { isHighAlarmReached, type ThermostatStatus } from '../link/status';
import type { ThermostatLink } from '../link/ThermostatLink';

/** By their method: what shows whether each is on, and what switches it on and off. */
const toggles = {
  sw_otp: ['highAlarmOn', '1', '0'],
  sw_ltp: ['lowAlarmOn', '1', '0'],
  sw_dly: ['delayOn', '1', '0'],
  beep: ['buzzerOn', '1', '0'],
  stop: ['stopped', '1', '0'],
  mode: ['heats', 'H', 'C'],
  relay: ['relayOn', 'open', 'close'],
  hot_relay: ['heatOn', 'open', 'close'],
  cold_relay: ['coolOn', 'open', 'close'],
  led: ['ledOn', '0', '1'],
} satisfies Record<string, [shown: keyof ThermostatStatus, on: string, off: string]>;
export type Toggle = keyof typeof toggles;

export class Switches {
  readonly state = observableState({
    selectShangDianVisable: false,
    selectBoTeLvVisable: false,
    /** What the open question would make of the emergency stop; nothing while none is asked. */
    pendingStop: undefined as boolean | undefined,
  });

  constructor(
    private readonly screen: Screen,
    private readonly link: ThermostatLink,
  ) {}

  /** Nothing before the first status. */
  isOn(toggle: Toggle): boolean | undefined {
    return this.link.state.status?.[toggles[toggle][0]];
  }

  private sendToggle(toggle: Toggle, on: boolean): void {
    this.link.wenDuSheBeiSet(toggle, toggles[toggle][on ? 1 : 2]);
  }

  set(toggle: Toggle, on: boolean): void {
    const { status } = this.link.state;
    if (status) setOptimistically(this.screen, status, toggles[toggle][0], on, () => this.sendToggle(toggle, on));
  }

  flip(toggle: Toggle): void {
    const { status } = this.link.state;
    if (status)
      toggleOptimistically(this.screen, status, toggles[toggle][0], to => this.sendToggle(toggle, Boolean(to)));
  }

  setMode(mode: 'A' | 'M'): void {
    this.link.wenDuSheBeiSet('oprate', mode);
  }

  /** A reached high alarm refuses it even to switch it off. */
  switchRelay(relay: 'relay' | 'hot_relay' | 'cold_relay' = 'relay'): void {
    const { status } = this.link.state;
    if (status && (isHighAlarmReached(status) || status.stopped))
      this.screen.toast(t('INDEXWENDU01处于报警状态'), 1500);
    else this.flip(relay);
  }

  setPowerOn(state: '0' | '1' | '2'): void {
    this.state.selectShangDianVisable = false;
    this.link.wenDuSheBeiSet('poweron', state);
  }

  setBaudRate(rate: string): void {
    this.state.selectBoTeLvVisable = false;
    this.link.wenDuSheBeiSet('rate', rate);
  }

  openStopDialog(): void {
    const isStopped = this.isOn('stop');
    this.state.pendingStop = isStopped === undefined ? undefined : !isStopped;
  }

  confirmStop(): void {
    const stop = this.state.pendingStop;
    this.state.pendingStop = undefined;
    if (stop !== undefined) this.set('stop', stop);
  }
}
