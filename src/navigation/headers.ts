/** The kinds of screen header: where the title comes from, and the buttons with what they call. */
import type { TextKey } from '../shell/i18n';
import type { IconName } from '../widgets/Icon';

/** Callbacks that a screen puts into its own route parameters; looked up at the tap, and without one nothing happens. */
type HeaderCallbackName = 'navigateCaoZuoPress' | 'navigateSortPress' | 'handleCustomButtonPress';

export interface HeaderButton {
  /** The button's text, or what a screen reader says of its picture. */
  text: TextKey;
  icon?: IconName | 'byOrder';
  bold?: true;
  /** Without it the text is a mere label. */
  callbackName?: HeaderCallbackName;
}

export interface HeaderKind {
  /** "table": the route's own; "param": the route parameter `title`, which whoever opens the route gives. */
  title: 'table' | 'param' | 'none';
  right?: HeaderButton;
  /** A text in place of the arrow. It goes back too. */
  left?: TextKey;
  /** Without the picture behind it. */
  plain?: true;
}

const deleteButton: HeaderButton = { text: '删除', icon: 'delete', callbackName: 'navigateCaoZuoPress' };
const settingsButton: HeaderButton = { text: 'LANYA设置', icon: 'settings', callbackName: 'navigateCaoZuoPress' };
const confirmHeader = (text: TextKey): HeaderKind => ({
  title: 'table',
  left: 'SC1000321',
  right: { text, bold: true, callbackName: 'handleCustomButtonPress' },
});

export const headers = {
  /** On no stack of its own. */
  none: null,
  hidden: null,
  table: { title: 'table' },
  param: { title: 'param' },
  plain: { title: 'none', plain: true },
  delete: { title: 'param', right: deleteButton },
  settings: { title: 'param', right: settingsButton },
  fanSettings: { title: 'param', right: { ...settingsButton, callbackName: 'navigateSortPress' } },
  groupSettings: { title: 'table', right: settingsButton },
  /** The picture follows the route parameter `sort`: 2 is the order of time. */
  order: { title: 'table', right: { text: '切换为按时间排序', icon: 'byOrder', callbackName: 'navigateSortPress' } },
  weather: { title: 'param', right: { text: 'LANYA设置', callbackName: 'navigateCaoZuoPress' } },
  alarmSave: confirmHeader('SC100019'),
  alarm: confirmHeader('确认'),
  upload: { title: 'table', right: { text: '上传', bold: true, callbackName: 'handleCustomButtonPress' } },
  categoryOrder: { title: 'table', right: { text: '分类管理', icon: 'reorder', callbackName: 'navigateCaoZuoPress' } },
  categoryDelete: { title: 'table', right: deleteButton },
  label: { title: 'param', right: { text: '保存' } },
} satisfies Record<string, HeaderKind | null>;

export type HeaderName = keyof typeof headers;
