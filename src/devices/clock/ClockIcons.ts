/** The icons of the clock's lists and of its photos. */
import { iconSet } from '../../widgets/iconSet';
import { colors } from '../../widgets/theme';

const sizeAndColor = [18, colors.accent] as const;

export const ClockIcons = iconSet({
  CheckIcon: ['check', ...sizeAndColor],
  ArrowRightIcon: ['forward', ...sizeAndColor],
  RadioUnchecked: ['ring', ...sizeAndColor],
  RadioChecked: ['chosen', ...sizeAndColor],
  /** A wider tick. */
  Check: [{ path: 'M4.7 11.3L9.9 16.5L19.2 5.4L20.8 6.6L10.1 19.5L3.3 12.7Z' }, ...sizeAndColor],
  Plus: ['add', ...sizeAndColor],
  Trash: ['delete', ...sizeAndColor],
  Edit: ['edit', ...sizeAndColor],
  Folder: ['photoFolder', ...sizeAndColor],
});
