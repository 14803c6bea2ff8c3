/** The size of a page. Pages are never wider than a large phone; in a wider window, they are centered. */
import { useWindowDimensions } from 'react-native';

/** The width of a page in a wider window, in points. */
export const maxPageWidth = 480;
/** The width below which some text must be smaller, in points. */
const narrowPageWidth = 350;

/**
 * Returns the size of a page in points, and its distance from the left edge of the window. Updates the component when
 * the window is resized or the phone is rotated.
 */
export function usePageSize() {
  const { width: windowWidth, height } = useWindowDimensions();
  const width = Math.min(windowWidth, maxPageWidth);
  return { width, height, left: (windowWidth - width) / 2, isNarrow: width < narrowPageWidth };
}
