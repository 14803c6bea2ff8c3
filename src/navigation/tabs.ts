/** The tabs of the home frame, in their order. */
import type { TextKey } from '../shell/i18n';
import type { IconName } from '../widgets/Icon';

interface TabKind {
  label: TextKey;
  icon: IconName;
  /** The tab draws the header of its first screen. */
  showsHeader?: true;
}

const tabs = {
  WoDeSheBei: { label: 'L000001', icon: 'devices' },
  Notice: { label: 'SX000002', icon: 'notice', showsHeader: true },
  Plus: { label: '添加设备', icon: 'add' },
  Guide: { label: '产品手册', icon: 'guide' },
  WoDe: { label: '个人中心', icon: 'profile', showsHeader: true },
} satisfies Record<string, TabKind>;
export const tabOf = (name: string): TabKind => tabs[name as keyof typeof tabs];
