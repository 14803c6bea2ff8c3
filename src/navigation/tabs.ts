/** The tabs of the home frame, in their order. */
import type { TextKey } from '../shell/i18n';
import type { PictureName } from '../widgets/Picture';

interface TabKind {
  label: TextKey;
  picture: PictureName;
  /** The tab draws the header of its first screen. */
  header?: true;
}

const tabs = {
  WoDeSheBei: { label: 'L000001', picture: 'devices' },
  Notice: { label: 'SX000002', picture: 'notice', header: true },
  Plus: { label: '添加设备', picture: 'add' },
  Guide: { label: '产品手册', picture: 'guide' },
  WoDe: { label: '个人中心', picture: 'profile', header: true },
} satisfies Record<string, TabKind>;
export const tabOf = (name: string): TabKind => tabs[name as keyof typeof tabs];
