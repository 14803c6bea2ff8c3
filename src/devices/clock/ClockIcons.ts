/** The icons of the clock's lists and of its photos. */
import { iconSet } from '../../widgets/iconSet';
import { colors } from '../../widgets/theme';

const own = [18, colors.accent] as const;

export const ClockIcons = iconSet({
  CheckIcon: ['check', ...own],
  ArrowRightIcon: ['forward', ...own],
  RadioUnchecked: ['ring', ...own],
  RadioChecked: ['chosen', ...own],
  /** A wider tick. */
  Check: [{ path: 'M4.7 11.3L9.9 16.5L19.2 5.4L20.8 6.6L10.1 19.5L3.3 12.7Z' }, ...own],
  Plus: ['add', ...own],
  Trash: ['delete', ...own],
  Edit: ['edit', ...own],
  Folder: ['photoFolder', ...own],
});
