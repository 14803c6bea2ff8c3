/** The tabs of the tab bar, from left to right. */
import type { TextKey } from '../shell/i18n';
import type { IconName } from '../widgets/Icon';

interface TabKind {
  label: TextKey;
  icon: IconName;
  /** Shows a header with the tab's label above its first screen. */
  showsHeader?: true;
}

const tabs = {
  /** My devices. */
  WoDeSheBei: { label: 'L000001', icon: 'devices' },
  Notice: { label: 'SX000002', icon: 'notice', showsHeader: true },
  /** Not a tab, but the "add device" button. */
  Plus: { label: '添加设备', icon: 'add' },
  Guide: { label: '产品手册', icon: 'guide' },
  /** My account. */
  WoDe: { label: '个人中心', icon: 'profile', showsHeader: true },
} satisfies Record<string, TabKind>;
export const findTab = (name: string): TabKind => tabs[name as keyof typeof tabs];
