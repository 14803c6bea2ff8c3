/** The work states of thermostats and channels, each with an icon and a text. */
import type { TextKey } from '../../../shell/i18n';
import type { IconName } from '../../../widgets/Icon';
import { parseNumber } from './parseNumber';

export interface WorkState {
  icon: IconName;
  text: TextKey;
  /** Set while the device works. The icon then pulses in a warm or cool color. */
  activity?: 'warm' | 'cool';
}

const heating: WorkState = { icon: 'heat', text: 'DUOLU加热中', activity: 'warm' };
const heatStopped: WorkState = { icon: 'heatOff', text: 'DUOLU停止加热' };
const cooling: WorkState = { icon: 'cool', text: 'DUOLU制冷中', activity: 'cool' };
const coolStopped: WorkState = { icon: 'coolOff', text: 'DUOLU停止制冷' };

/** The index is the code that the device reports. */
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

const resting: WorkState = { icon: 'standby', text: '停止工作' };
const working: WorkState = { icon: 'pump', text: '工作中', activity: 'cool' };
/** The work state of a liquid level controller, whose relay switches a pump. */
export const levelControllerWorkState = (relayCode: unknown): WorkState | undefined =>
  [resting, working][parseNumber(relayCode)];

const longTexts: Partial<Record<IconName, TextKey>> = {
  heat: 'INDEXWENDU01加热中',
  heatOff: 'INDEXWENDU01停止加热',
  cool: 'INDEXWENDU01制冷中',
  coolOff: 'INDEXWENDU01停止制冷',
};

/** Screens with a single reading have room for longer texts. */
export const longWorkStateText = ({ icon, text }: WorkState): TextKey => longTexts[icon] ?? text;

/** Returns the work state ("gong zuo zhuang tai") for a reported code. */
export const huoQuGongZuoZhuangTaiImg = (code: unknown): WorkState | undefined => workStates[parseNumber(code)];

/** Like `huoQuGongZuoZhuangTaiImg`, but also knows code 99, which means standby. */
export const huoQuGongZuoZhuangTaiTuBiao = (code: unknown): WorkState | undefined =>
  parseNumber(code) === 99 ? standby : huoQuGongZuoZhuangTaiImg(code);

/**
 * Returns the work state of an older device, which doesn't report a code for it. `relayCode` is 1 while its relay is
 * on, and `direction` is "H" for heating or "C" for cooling.
 */
export function huoQuGongZuoZhuangTaiTuBiaoLaoSheBei(relayCode: unknown, direction: unknown): WorkState | undefined {
  const code = parseNumber(relayCode);
  if (direction === 'H') return [heatStopped, heating][code];
  if (direction === 'C') return [coolStopped, cooling][code];
  return undefined;
}

/**
 * The work state of a thermostat with one relay for heating and one for cooling. Such thermostats have codes of their
 * own.
 */
export const twoRelayWorkState = (code: number): WorkState | undefined => [standby, heating, cooling][code];
