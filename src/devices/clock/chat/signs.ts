/** The emoji and effects that one clock's owner can send to the other clock. A clock knows each by its place. */
import { t, type TextKey } from '../../../shell/i18n';
import type { PictureName } from '../../../widgets/Picture';
import type { Effect } from './Chat';

export interface Sign {
  name: () => string;
  picture: PictureName;
  color: string;
}

const [red, orange, yellow, green, blue, purple, pink, brown] = [
  '#e5484d',
  '#e98f36',
  '#f0b400',
  '#2e9e5b',
  '#2f7de1',
  '#8e4ec6',
  '#e9609f',
  '#a06a3c',
];

const sign = (name: TextKey, picture: PictureName, color: string): Sign => ({ name: () => t(name), picture, color });

/** For what has no name of its own. */
const numbered = (kind: TextKey, color: string, pictures: PictureName[]): Sign[] =>
  pictures.map((picture, place) => ({ name: () => `${t(kind)} ${place + 1}`, picture, color }));

export const emoji: Sign[] = [
  sign('WEATHER拥抱', 'hug', orange),
  sign('WEATHER爱心', 'heart', red),
  sign('WEATHER咖啡', 'coffee', brown),
  sign('WEATHER太阳', 'skySun', yellow),
  sign('WEATHER微笑', 'faceHappy', orange),
  sign('WEATHER鲜花', 'flower', pink),
  sign('WEATHER晚安', 'skyNight', purple),
  sign('WEATHER胜利', 'victory', green),
];

export const effects: Record<Effect, { button: Sign; perRow: number; signs: Sign[] }> = {
  sound: {
    button: sign('WEATHER声音', 'music', blue),
    perRow: 3,
    signs: numbered('WEATHER声音', blue, ['music', 'notice', 'horn', 'speaker']),
  },
  roboot: {
    button: sign('WEATHER眼睛', 'robot', blue),
    perRow: 3,
    signs: numbered('WEATHER眼睛', orange, ['faceHappy', 'faceWink', 'faceCool', 'faceSad', 'faceAngry']),
  },
  light: {
    button: sign('WEATHER灯光', 'nightLight', blue),
    perRow: 4,
    signs: [
      sign('WEATHER红色', 'nightLight', red),
      sign('WEATHER黄色', 'nightLight', yellow),
      sign('WEATHER绿色', 'nightLight', green),
      sign('WEATHER蓝色', 'nightLight', blue),
      sign('WEATHER紫色', 'nightLight', purple),
      sign('WEATHER彩虹', 'rainbow', pink),
      sign('WEATHER频闪', 'strobe', orange),
      sign('WEATHER心跳', 'heartbeat', red),
    ],
  },
};
