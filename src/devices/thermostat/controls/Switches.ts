/** The switches of a thermostat, and its settings with a few choices: mode, power-on state and baud rate. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { toggleOptimistically, setOptimistically } from '../../kit/link/setOptimistically';
import { isHighAlarmReached, type ThermostatStatus } from '../link/status';
import type { ThermostatLink } from '../link/ThermostatLink';

/**
 * The key is the `method` of the command that changes the switch. The first text is the status field that shows whether
 * the switch is on. The other two are the values that turn it on and off.
 */
const switchCommands = {
  sw_otp: ['highAlarmOn', '1', '0'],
  sw_ltp: ['lowAlarmOn', '1', '0'],
  sw_dly: ['delayOn', '1', '0'],
  beep: ['buzzerOn', '1', '0'],
  stop: ['emergencyStopOn', '1', '0'],
  mode: ['isHeatingMode', 'H', 'C'],
  relay: ['relayOn', 'open', 'close'],
  hot_relay: ['heatOn', 'open', 'close'],
  cold_relay: ['coolOn', 'open', 'close'],
  led: ['ledOn', '0', '1'],
} satisfies Record<string, [statusField: keyof ThermostatStatus, on: string, off: string]>;
export type SwitchName = keyof typeof switchCommands;

type RelayName = 'relay' | 'hot_relay' | 'cold_relay';
/** `direction` only matters for thermostats with a single relay. */
const raisesReading = (relay: RelayName, direction: string | undefined) =>
  relay === 'hot_relay' || (relay === 'relay' && direction !== 'C');

export class Switches {
  readonly state = observableState({
    /** Whether the dialog for the power-on state is open. */
    selectShangDianVisable: false,
    /** Whether the dialog for the baud rate is open. */
    selectBoTeLvVisable: false,
    /**
     * The state that the emergency stop gets if the user confirms the dialog. `undefined` while the dialog is closed.
     */
    pendingStop: undefined as boolean | undefined,
  });

  constructor(
    private readonly screen: Screen,
    private readonly link: ThermostatLink,
  ) {}

  /** `undefined` until the first report. */
  isOn(name: SwitchName): boolean | undefined {
    return this.link.state.status?.[switchCommands[name][0]];
  }

  private sendSwitchCommand(name: SwitchName, on: boolean): void {
    const [, onValue, offValue] = switchCommands[name];
    this.link.wenDuSheBeiSet(name, on ? onValue : offValue);
  }

  setSwitch(name: SwitchName, on: boolean): void {
    const { status } = this.link.state;
    if (!status) return;
    const [statusField] = switchCommands[name];
    setOptimistically(this.screen, status, statusField, on, () => this.sendSwitchCommand(name, on));
  }

  toggleSwitch(name: SwitchName): void {
    const { status } = this.link.state;
    if (!status) return;
    const [statusField] = switchCommands[name];
    toggleOptimistically(this.screen, status, statusField, newValue => this.sendSwitchCommand(name, newValue === 1));
  }

  /** "A" is automatic, "M" is manual. */
  setMode(mode: 'A' | 'M'): void {
    this.link.wenDuSheBeiSet('oprate', mode);
  }

  /**
   * During an emergency stop, this only shows a toast. During a high alarm, it does so only if the user wants to turn on
   * a relay that raises the reading.
   */
  toggleRelay(relay: RelayName = 'relay'): void {
    const { status } = this.link.state;
    const isRefusedByAlarm =
      status && isHighAlarmReached(status) && !this.isOn(relay) && raisesReading(relay, status.direction);
    if (isRefusedByAlarm || status?.emergencyStopOn) this.screen.toast(t('INDEXWENDU01处于报警状态'), 1500);
    else this.toggleSwitch(relay);
  }

  /** Sets the state of the relay when power returns: 0 is off, 1 is on, 2 is the previous state. */
  setPowerOnState(state: '0' | '1' | '2'): void {
    this.state.selectShangDianVisable = false;
    this.link.wenDuSheBeiSet('poweron', state);
    this.link.busy.keepUntil(() => this.link.state.status?.powerOnState === Number(state));
  }

  setBaudRate(rate: string): void {
    this.state.selectBoTeLvVisable = false;
    this.link.wenDuSheBeiSet('rate', rate);
  }

  openEmergencyStopDialog(): void {
    const isStopped = this.isOn('stop');
    this.state.pendingStop = isStopped === undefined ? undefined : !isStopped;
  }

  confirmEmergencyStop(): void {
    const stop = this.state.pendingStop;
    this.state.pendingStop = undefined;
    if (stop !== undefined) this.setSwitch('stop', stop);
  }
}
