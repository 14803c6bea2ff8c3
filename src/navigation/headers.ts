/** The kinds of screen headers: their title and their buttons. */
import type { TextKey } from '../shell/i18n';
import type { IconName } from '../widgets/Icon';

/**
 * The route parameter with the callback of a header's button. The screen sets it with `setHeaderAction`. Without it,
 * the button does nothing.
 */
export type HeaderCallbackParam = 'navigateCaoZuoPress' | 'navigateSortPress' | 'handleCustomButtonPress';

export interface HeaderButton {
  /** The button's text. If the button has an icon, only screen readers use the text. */
  text: TextKey;
  icon?: IconName | 'byOrder';
  bold?: true;
  /** Without it, the text is only a label. */
  callbackParam?: HeaderCallbackParam;
}

export interface HeaderKind {
  /** "route" uses the title in `routes`, and "param" the route parameter `title` if there is one. */
  title: 'route' | 'param' | 'none';
  right?: HeaderButton;
  /** A text that replaces the back arrow. */
  left?: TextKey;
  /** Without the gradient in the background. */
  plain?: true;
}

const deleteButton: HeaderButton = { text: '删除', icon: 'delete', callbackParam: 'navigateCaoZuoPress' };
const settingsButton: HeaderButton = { text: 'LANYA设置', icon: 'settings', callbackParam: 'navigateCaoZuoPress' };
const createConfirmHeader = (text: TextKey): HeaderKind => ({
  title: 'route',
  left: 'SC1000321',
  right: { text, bold: true, callbackParam: 'handleCustomButtonPress' },
});

export const headers = {
  /** For routes that are not in the stack above the tab bar. */
  notInStack: null,
  hidden: null,
  routeTitle: { title: 'route' },
  titleParam: { title: 'param' },
  plain: { title: 'none', plain: true },
  delete: { title: 'param', right: deleteButton },
  settings: { title: 'param', right: settingsButton },
  fanSettings: { title: 'param', right: { ...settingsButton, callbackParam: 'navigateSortPress' } },
  groupSettings: { title: 'route', right: settingsButton },
  /** The icon depends on the route parameter `sort`: 2 sorts by time. */
  order: { title: 'route', right: { text: '切换为按时间排序', icon: 'byOrder', callbackParam: 'navigateSortPress' } },
  weather: { title: 'param', right: { text: 'LANYA设置', callbackParam: 'navigateCaoZuoPress' } },
  alarmSave: createConfirmHeader('SC100019'),
  alarm: createConfirmHeader('确认'),
  upload: { title: 'route', right: { text: '上传', bold: true, callbackParam: 'handleCustomButtonPress' } },
  categoryOrder: { title: 'route', right: { text: '分类管理', icon: 'reorder', callbackParam: 'navigateCaoZuoPress' } },
  categoryDelete: { title: 'route', right: deleteButton },
  label: { title: 'param', right: { text: '保存' } },
} satisfies Record<string, HeaderKind | null>;

export type HeaderName = keyof typeof headers;
