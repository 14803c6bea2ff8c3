/** The switches of a thermostat, and its settings with a few choices: mode, power-on state and baud rate. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { toggleOptimistically, setOptimistically } from '../../kit/link/setOptimistically';
import { isHighAlarmReached, type ThermostatStatus } from '../link/status';
import type { ThermostatLink } from '../link/ThermostatLink';

/**
 * By the `method` of the command that changes the switch: the field of the status that shows whether the switch is on,
 * and the values that turn it on and off.
 */
const switchCommands = {
  sw_otp: { statusField: 'highAlarmOn', on: '1', off: '0' },
  sw_ltp: { statusField: 'lowAlarmOn', on: '1', off: '0' },
  sw_dly: { statusField: 'delayOn', on: '1', off: '0' },
  beep: { statusField: 'buzzerOn', on: '1', off: '0' },
  stop: { statusField: 'emergencyStopOn', on: '1', off: '0' },
  mode: { statusField: 'isHeatingMode', on: 'H', off: 'C' },
  relay: { statusField: 'relayOn', on: 'open', off: 'close' },
  hot_relay: { statusField: 'heatOn', on: 'open', off: 'close' },
  cold_relay: { statusField: 'coolOn', on: 'open', off: 'close' },
  led: { statusField: 'ledOn', on: '0', off: '1' },
} satisfies Record<string, { statusField: keyof ThermostatStatus; on: string; off: string }>;
export type SwitchName = keyof typeof switchCommands;

type RelayName = 'relay' | 'hot_relay' | 'cold_relay';
/** Whether the reading rises while a relay is on. A single relay heats, except if the direction is "C" for cooling. */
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

  /** Whether a switch is on. `undefined` until the first report. */
  isOn(name: SwitchName): boolean | undefined {
    return this.link.state.status?.[switchCommands[name].statusField];
  }

  private sendSwitchCommand(name: SwitchName, isOn: boolean): void {
    const { on, off } = switchCommands[name];
    this.link.wenDuSheBeiSet(name, isOn ? on : off);
  }

  setSwitch(name: SwitchName, isOn: boolean): void {
    const { status } = this.link.state;
    if (!status) return;
    const { statusField } = switchCommands[name];
    setOptimistically(this.screen, status, statusField, isOn, () => this.sendSwitchCommand(name, isOn));
  }

  toggleSwitch(name: SwitchName): void {
    const { status } = this.link.state;
    if (!status) return;
    const { statusField } = switchCommands[name];
    toggleOptimistically(this.screen, status, statusField, newValue => this.sendSwitchCommand(name, newValue === 1));
  }

  /** Switches to automatic mode ("A") or manual mode ("M"). */
  setMode(mode: 'A' | 'M'): void {
    this.link.wenDuSheBeiSet('oprate', mode);
  }

  /** Toggles a relay. Only shows a toast if an emergency stop or the high alarm doesn't allow that. */
  toggleRelay(relay: RelayName = 'relay'): void {
    const { status } = this.link.state;
    if (!status) return;
    const wouldRaiseReading = !this.isOn(relay) && raisesReading(relay, status.direction);
    const isBlocked = status.emergencyStopOn || (isHighAlarmReached(status) && wouldRaiseReading);
    if (isBlocked) this.screen.toast(t('INDEXWENDU01处于报警状态'), 1500);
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
