/** The four-way fan controller's page. It talks to no device: all it shows is simulated while it is open. */
import { Screen, observableState } from '../../navigation/Screen';
import { clamp } from '../../shell/clamp';
import { twoDigits } from '../../shell/dates';
import { keepChinese, t } from '../../shell/i18n';
import type { DeviceParams } from '../record';
import { calcAutoDuty, type CurvePoint, leadingNumber } from './curve';

export const maxRpm = 6000;
export const minTemp = -50;
export const maxTemp = 120;
export const historyLength = 60;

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
const thresholds = { highAlarm: 60, lowAlarm: 10 };

export interface Sample {
  t: number;
  /** Milliseconds of the phone's clock. */
  time: number;
}

/** From -1 up to 1. */
const randomDeviation = () => (Math.random() - 0.5) * 2;

/** Real fans waver, each by itself. */
export function dutyToRpm(duty: number): number {
  if (duty <= 0) return 0;
  const baseRpm = (maxRpm * duty) / 100;
  return Math.max(0, Math.round(baseRpm + randomDeviation() * Math.max(20, 0.03 * baseRpm)));
}

export function formatRunTime(seconds: number): string {
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  return parts
    .slice(parts[0] ? 0 : 1)
    .map(twoDigits)
    .join(':');
}

export class Fan extends Screen<DeviceParams> {
  readonly state = observableState({
    powerOn: true,
    mode: 'auto' as 'auto' | 'manu',
    manuDuty: 50,
    /** Revolutions a minute. */
    fans: [1234, 1234, 1234, 1234],
    currentTemp: 25,
    /** The oldest first. */
    tempHistory: [] as Sample[],
    ...thresholds,
    highAlarmOn: true,
    lowAlarmOn: true,
    ...statuses.normal,
    runSeconds: 0,
    /** These two change their pictures and no more. */
    buzzerOn: true,
    keyLock: false,
  });
  private direction = 1;
  private stopRunTimer?: () => void;

  protected override onOpen() {
    this.startRunTimer();
    const now = Date.now();
    this.state.tempHistory = Array.from({ length: historyLength }, (_, n) => ({
      t: 25 + randomDeviation(),
      time: now - (historyLength - n) * 1200,
    }));
    this.runEvery(1500, () => this.simulateTemp());
    this.runEvery(800, () => this.state.powerOn && this.refreshFans());
  }

  private simulateTemp() {
    const temp = this.state.currentTemp + this.direction * (2 + 3 * Math.random());
    if (temp >= maxTemp) this.direction = -1;
    if (temp <= minTemp) this.direction = 1;
    this.pushTemp(clamp(temp, minTemp, maxTemp));
  }

  pushTemp(temp: number) {
    const { state } = this;
    state.tempHistory = [...state.tempHistory, { t: temp, time: Date.now() }].slice(-historyLength);
    state.currentTemp = temp;
    const isHigh = state.highAlarmOn && temp > state.highAlarm;
    const isLow = state.lowAlarmOn && temp < state.lowAlarm;
    Object.assign(state, statuses[isHigh ? 'high' : isLow ? 'low' : 'normal']);
    this.refreshFans();
  }

  getBaseDuty(): number {
    const { powerOn, mode, manuDuty, currentTemp } = this.state;
    return !powerOn ? 0 : mode === 'manu' ? manuDuty : calcAutoDuty(pts, currentTemp);
  }

  private refreshFans() {
    this.state.fans = this.state.fans.map(() => dutyToRpm(this.getBaseDuty()));
  }

  private startRunTimer() {
    this.stopRunTimer = this.runEvery(1000, () => this.state.runSeconds++);
  }

  togglePower() {
    this.stopRunTimer?.();
    Object.assign(this.state, { powerOn: !this.state.powerOn, runSeconds: 0 });
    if (this.state.powerOn) this.startRunTimer();
    this.refreshFans();
  }

  setMode(mode: 'auto' | 'manu') {
    this.state.mode = mode;
    this.refreshFans();
  }

  updateManuDuty(duty: number) {
    this.state.manuDuty = duty;
    this.refreshFans();
  }

  /** The status follows with the next sample. */
  setThreshold(name: keyof typeof thresholds, text: string) {
    this.state[name] = leadingNumber(text) || thresholds[name];
  }

  openEditor() {
    this.navigation.navigate('SiLuFengShanEditScreen', { title: t('K8设定') });
  }
}
