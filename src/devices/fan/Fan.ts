/** The screen of the controller for four fans. It doesn't communicate with a device. All values are simulated. */
import { Screen, observableState } from '../../navigation/Screen';
import { clamp } from '../../shell/clamp';
import { twoDigits } from '../../shell/dates';
import { keepChinese, t } from '../../shell/i18n';
import type { DeviceParams } from '../record';
import { calcAutoDuty, type CurvePoint } from './curve';

export const maxRpm = 6000;
export const minTemp = -50;
export const maxTemp = 120;
export const historyLength = 60;

/** The points of the fans' curve. */
export const pts: readonly CurvePoint[] = [
  { temp: 30, duty: 20 },
  { temp: 45, duty: 50 },
  { temp: 60, duty: 80 },
  { temp: 75, duty: 100 },
];

const statuses = {
  high: { statusText: keepChinese('高温警报'), statusColor: '#e03b30' },
  low: { statusText: keepChinese('低温警报'), statusColor: '#3b82f6' },
  normal: { statusText: keepChinese('正常'), statusColor: '#22c55e' },
};

export interface Sample {
  /** The temperature, in °C. */
  t: number;
  /** When the sample was taken, in Unix milliseconds. */
  time: number;
}

/** Returns a random number between -1 and 1. */
const randomDeviation = () => (Math.random() - 0.5) * 2;

/** Adds a random deviation, because the speed of real fans varies too. */
export function dutyToRpm(duty: number): number {
  if (duty <= 0) return 0;
  const baseRpm = (maxRpm * duty) / 100;
  const maxDeviation = Math.max(20, 0.03 * baseRpm);
  return Math.max(0, Math.round(baseRpm + randomDeviation() * maxDeviation));
}

export function formatRunTime(seconds: number): string {
  const hours = Math.floor(seconds / 3600);
  const minutesAndSeconds = [Math.floor(seconds / 60) % 60, seconds % 60];
  const parts = hours ? [hours, ...minutesAndSeconds] : minutesAndSeconds;
  return parts.map(twoDigits).join(':');
}

export class Fan extends Screen<DeviceParams> {
  readonly state = observableState({
    powerOn: true,
    mode: 'auto' as 'auto' | 'manu',
    /** The duty cycle for the manual mode, in %. */
    manuDuty: 50,
    /** The speed of each fan, in revolutions per minute. */
    fans: [1234, 1234, 1234, 1234],
    currentTemp: 25,
    /** The oldest sample is first. */
    tempHistory: [] as Sample[],
    /** The alarm thresholds, in °C. They take effect with the next temperature sample. */
    highAlarm: 60,
    lowAlarm: 10,
    highAlarmOn: true,
    lowAlarmOn: true,
    ...statuses.normal,
    runSeconds: 0,
    // `buzzerOn` and `keyLock` only change their icons. The icon for `keyLock` is an open padlock while it is on.
    buzzerOn: true,
    keyLock: false,
  });
  /** 1 while the simulated temperature rises, -1 while it falls. */
  private tempDirection = 1;
  private stopRunTimer?: () => void;

  protected override onOpen() {
    this.startRunTimer();
    // The chart begins with samples from the last 72 seconds.
    const now = Date.now();
    this.state.tempHistory = Array.from({ length: historyLength }, (_, n) => ({
      t: 25 + randomDeviation(),
      time: now - (historyLength - n) * 1200,
    }));
    this.runEvery(1500, () => this.simulateTemp());
    this.runEvery(800, () => {
      if (this.state.powerOn) this.updateFanSpeeds();
    });
  }

  private simulateTemp() {
    const temp = this.state.currentTemp + this.tempDirection * (2 + 3 * Math.random());
    if (temp >= maxTemp) this.tempDirection = -1;
    if (temp <= minTemp) this.tempDirection = 1;
    this.pushTemp(clamp(temp, minTemp, maxTemp));
  }

  /** Adds a sample of the temperature, and updates the alarm status and the speed of the fans. */
  pushTemp(temp: number) {
    const { state } = this;
    state.tempHistory = [...state.tempHistory, { t: temp, time: Date.now() }].slice(-historyLength);
    state.currentTemp = temp;
    Object.assign(state, this.getTempStatus(temp));
    this.updateFanSpeeds();
  }

  private getTempStatus(temp: number) {
    const { highAlarmOn, highAlarm, lowAlarmOn, lowAlarm } = this.state;
    if (highAlarmOn && temp > highAlarm) return statuses.high;
    if (lowAlarmOn && temp < lowAlarm) return statuses.low;
    return statuses.normal;
  }

  /** The duty cycle of the fans in the present mode, in %. */
  getBaseDuty(): number {
    const { powerOn, mode, manuDuty, currentTemp } = this.state;
    if (!powerOn) return 0;
    return mode === 'manu' ? manuDuty : calcAutoDuty(pts, currentTemp);
  }

  private updateFanSpeeds() {
    this.state.fans = this.state.fans.map(() => dutyToRpm(this.getBaseDuty()));
  }

  private startRunTimer() {
    this.stopRunTimer = this.runEvery(1000, () => this.state.runSeconds++);
  }

  togglePower() {
    this.stopRunTimer?.();
    Object.assign(this.state, { powerOn: !this.state.powerOn, runSeconds: 0 });
    if (this.state.powerOn) this.startRunTimer();
    this.updateFanSpeeds();
  }

  setMode(mode: 'auto' | 'manu') {
    this.state.mode = mode;
    this.updateFanSpeeds();
  }

  updateManuDuty(duty: number) {
    this.state.manuDuty = duty;
    this.updateFanSpeeds();
  }

  openCurveEditor() {
    this.navigation.navigate('SiLuFengShanEditScreen', { title: t('K8设定') });
  }
}
