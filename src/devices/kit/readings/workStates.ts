/** What thermostats and channels are doing, as a picture with its word. */
import type { TextKey } from '../../../shell/i18n';
import type { PictureName } from '../../../widgets/Picture';
import { numberOf } from './numberOf';

export interface WorkState {
  picture: PictureName;
  text: TextKey;
  /** At work: the picture moves. */
  active?: 'warm' | 'cool';
}

const heating: WorkState = { picture: 'heat', text: 'DUOLU加热中', active: 'warm' };
const heatStopped: WorkState = { picture: 'heatOff', text: 'DUOLU停止加热' };
const cooling: WorkState = { picture: 'cool', text: 'DUOLU制冷中', active: 'cool' };
const coolStopped: WorkState = { picture: 'coolOff', text: 'DUOLU停止制冷' };

/** By the code that the device reports. */
const states: WorkState[] = [
  heatStopped,
  heating,
  coolStopped,
  cooling,
  { picture: 'humidifyOff', text: 'DUOLU停止加湿' },
  { picture: 'humidify', text: 'DUOLU加湿中', active: 'cool' },
  { picture: 'dehumidifyOff', text: 'DUOLU停止除湿' },
  { picture: 'dehumidify', text: 'DUOLU除湿中', active: 'warm' },
];
const standby: WorkState = { picture: 'standby', text: 'INDEXWENDU0待机' };

/** A level controller fills or drains: its relay only works, or rests. */
const resting: WorkState = { picture: 'standby', text: '停止工作' };
const working: WorkState = { picture: 'pump', text: '工作中', active: 'cool' };
export const levelWork = (relay: unknown): WorkState | undefined => [resting, working][numberOf(relay)];

const longWords: Partial<Record<PictureName, TextKey>> = {
  heat: 'INDEXWENDU01加热中',
  heatOff: 'INDEXWENDU01停止加热',
  cool: 'INDEXWENDU01制冷中',
  coolOff: 'INDEXWENDU01停止制冷',
};

/** A page that shows one reading has words of its own for heating and cooling. */
export const longWordOf = ({ picture, text }: WorkState): TextKey => longWords[picture] ?? text;

export const huoQuGongZuoZhuangTaiImg = (code: unknown): WorkState | undefined => states[numberOf(code)];

/** The same, with standby. */
export const huoQuGongZuoZhuangTaiTuBiao = (code: unknown): WorkState | undefined =>
  numberOf(code) === 99 ? standby : huoQuGongZuoZhuangTaiImg(code);

/** Older devices report their relay, and a letter for what it drives. */
export function huoQuGongZuoZhuangTaiTuBiaoLaoSheBei(relay: unknown, letter: unknown): WorkState | undefined {
  const pair = letter === 'H' ? [heatStopped, heating] : letter === 'C' ? [coolStopped, cooling] : [];
  return pair[numberOf(relay)];
}

/** A thermostat with a relay each for heating and cooling. */
export const twoRelaysWork = (code: number): WorkState | undefined => [standby, heating, cooling][code];
