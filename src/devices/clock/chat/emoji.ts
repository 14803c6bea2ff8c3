/**
 * The emoji and effects that users can send to their partner's clock. The position in a list is the code that is sent.
 */
import { t, type TextKey } from '../../../shell/i18n';
import type { IconName } from '../../../widgets/Icon';
import type { Effect } from './Chat';

export interface PickerItem {
  name: () => string;
  icon: IconName;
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

const createItem = (name: TextKey, icon: IconName, color: string): PickerItem => ({ name: () => t(name), icon, color });

/** Creates items without individual names, such as "Sound 1" and "Sound 2". */
const createNumberedItems = (kind: TextKey, color: string, icons: IconName[]): PickerItem[] =>
  icons.map((icon, index) => ({ name: () => `${t(kind)} ${index + 1}`, icon, color }));

export const emoji: PickerItem[] = [
  createItem('WEATHER拥抱', 'hug', orange),
  createItem('WEATHER爱心', 'heart', red),
  createItem('WEATHER咖啡', 'coffee', brown),
  createItem('WEATHER太阳', 'skySun', yellow),
  createItem('WEATHER微笑', 'faceHappy', orange),
  createItem('WEATHER鲜花', 'flower', pink),
  createItem('WEATHER晚安', 'skyNight', purple),
  createItem('WEATHER胜利', 'victory', green),
];

export const effects: Record<Effect, { button: PickerItem; columns: number; items: PickerItem[] }> = {
  sound: {
    button: createItem('WEATHER声音', 'music', blue),
    columns: 3,
    items: createNumberedItems('WEATHER声音', blue, ['music', 'notice', 'horn', 'speaker']),
  },
  roboot: {
    button: createItem('WEATHER眼睛', 'robot', blue),
    columns: 3,
    items: createNumberedItems('WEATHER眼睛', orange, ['faceHappy', 'faceWink', 'faceCool', 'faceSad', 'faceAngry']),
  },
  light: {
    button: createItem('WEATHER灯光', 'nightLight', blue),
    columns: 4,
    items: [
      createItem('WEATHER红色', 'nightLight', red),
      createItem('WEATHER黄色', 'nightLight', yellow),
      createItem('WEATHER绿色', 'nightLight', green),
      createItem('WEATHER蓝色', 'nightLight', blue),
      createItem('WEATHER紫色', 'nightLight', purple),
      createItem('WEATHER彩虹', 'rainbow', pink),
      createItem('WEATHER频闪', 'strobe', orange),
      createItem('WEATHER心跳', 'heartbeat', red),
    ],
  },
};
