/** What thermostats and channels are doing, as a picture with its word. */
import type { TextKey } from '../../../shell/i18n';
import type { IconName } from '../../../widgets/Icon';
import { numberOf } from './numberOf';

export interface WorkState {
  icon: IconName;
  text: TextKey;
  /** At work: the picture moves. */
  activity?: 'warm' | 'cool';
}

const heating: WorkState = { icon: 'heat', text: 'DUOLU加热中', activity: 'warm' };
const heatStopped: WorkState = { icon: 'heatOff', text: 'DUOLU停止加热' };
const cooling: WorkState = { icon: 'cool', text: 'DUOLU制冷中', activity: 'cool' };
const coolStopped: WorkState = { icon: 'coolOff', text: 'DUOLU停止制冷' };

/** By the code that the device reports. */
const workStates: WorkState[] = [
  heatStopped,
  heating,
  coolStopped,
  cooling,
  { icon: 'humidifyOff', text: 'DUOLU停止加湿' },
  { icon: 'humidify', text: 'DUOLU加湿中', activity: 'cool' },
  { icon: 'dehumidifyOff', text: 'DUOLU停止除湿' },
  { icon: 'dehumidify', text: 'DUOLU除湿中', activity: 'warm' },
];
const standby: WorkState = { icon: 'standby', text: 'INDEXWENDU0待机' };

/** A level controller fills or drains: its relay only works, or rests. */
const resting: WorkState = { icon: 'standby', text: '停止工作' };
const working: WorkState = { icon: 'pump', text: '工作中', activity: 'cool' };
export const levelWorkState = (relay: unknown): WorkState | undefined => [resting, working][numberOf(relay)];

const longTexts: Partial<Record<IconName, TextKey>> = {
  heat: 'INDEXWENDU01加热中',
  heatOff: 'INDEXWENDU01停止加热',
  cool: 'INDEXWENDU01制冷中',
  coolOff: 'INDEXWENDU01停止制冷',
};

/** A page that shows one reading has words of its own for heating and cooling. */
export const longStateText = ({ icon, text }: WorkState): TextKey => longTexts[icon] ?? text;

export const huoQuGongZuoZhuangTaiImg = (code: unknown): WorkState | undefined => workStates[numberOf(code)];

/** The same, with standby. */
export const huoQuGongZuoZhuangTaiTuBiao = (code: unknown): WorkState | undefined =>
  numberOf(code) === 99 ? standby : huoQuGongZuoZhuangTaiImg(code);

/** Older devices report their relay, and a letter for what it drives. */
export function huoQuGongZuoZhuangTaiTuBiaoLaoSheBei(relay: unknown, letter: unknown): WorkState | undefined {
  const relayStates = letter === 'H' ? [heatStopped, heating] : letter === 'C' ? [coolStopped, cooling] : [];
  return relayStates[numberOf(relay)];
}

/** A thermostat with a relay each for heating and cooling. */
export const twoRelayWorkState = (code: number): WorkState | undefined => [standby, heating, cooling][code];
