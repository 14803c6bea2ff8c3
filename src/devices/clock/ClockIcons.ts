/** Icons for the clock's lists and photos. */
import { createIconSet } from '../../widgets/createIconSet';
import { colors } from '../../widgets/theme';

const sizeAndColor = [18, colors.accent] as const;

export const ClockIcons = createIconSet({
  CheckIcon: ['check', ...sizeAndColor],
  ArrowRightIcon: ['forward', ...sizeAndColor],
  RadioUnchecked: ['ring', ...sizeAndColor],
  RadioChecked: ['chosen', ...sizeAndColor],
  /** A wider check mark than `CheckIcon`. */
  Check: [{ path: 'M4.7 11.3L9.9 16.5L19.2 5.4L20.8 6.6L10.1 19.5L3.3 12.7Z' }, ...sizeAndColor],
  Plus: ['add', ...sizeAndColor],
  Trash: ['delete', ...sizeAndColor],
  Edit: ['edit', ...sizeAndColor],
  Folder: ['photoFolder', ...sizeAndColor],
});
