/** The kinds of screen header: where the title comes from, and the buttons with what they call. */
import type { TextKey } from '../shell/i18n';
import type { PictureName } from '../widgets/Picture';

/** Callbacks that a screen puts into its own route parameters; looked up at the tap, and without one nothing happens. */
type HeaderCall = 'navigateCaoZuoPress' | 'navigateSortPress' | 'handleCustomButtonPress';

export interface HeaderButton {
  /** The button's text, or what a screen reader says of its picture. */
  text: TextKey;
  picture?: PictureName | 'byOrder';
  bold?: true;
  /** Without it the text is a mere label. */
  call?: HeaderCall;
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

const bin: HeaderButton = { text: '删除', picture: 'delete', call: 'navigateCaoZuoPress' };
const gear: HeaderButton = { text: 'LANYA设置', picture: 'settings', call: 'navigateCaoZuoPress' };
const confirm = (text: TextKey): HeaderKind => ({
  title: 'table',
  left: 'SC1000321',
  right: { text, bold: true, call: 'handleCustomButtonPress' },
});

export const headers = {
  /** On no stack of its own. */
  none: null,
  hidden: null,
  table: { title: 'table' },
  param: { title: 'param' },
  plain: { title: 'none', plain: true },
  delete: { title: 'param', right: bin },
  settings: { title: 'param', right: gear },
  fanSettings: { title: 'param', right: { ...gear, call: 'navigateSortPress' } },
  groupSettings: { title: 'table', right: gear },
  /** The picture follows the route parameter `sort`: 2 is the order of time. */
  order: { title: 'table', right: { text: '切换为按时间排序', picture: 'byOrder', call: 'navigateSortPress' } },
  weather: { title: 'param', right: { text: 'LANYA设置', call: 'navigateCaoZuoPress' } },
  alarmSave: confirm('SC100019'),
  alarm: confirm('确认'),
  upload: { title: 'table', right: { text: '上传', bold: true, call: 'handleCustomButtonPress' } },
  categoryOrder: { title: 'table', right: { text: '分类管理', picture: 'reorder', call: 'navigateCaoZuoPress' } },
  categoryDelete: { title: 'table', right: bin },
  label: { title: 'param', right: { text: '保存' } },
} satisfies Record<string, HeaderKind | null>;

export type HeaderName = keyof typeof headers;
