/** The app's own column: pages are drawn for a phone's width, and stand in the middle of a wider window or screen. */
import { useWindowDimensions } from 'react-native';

export const maxPageWidth = 480;
/** Of the smallest phones, where some texts must be smaller. */
const narrowPageWidth = 350;

/** The room of a page, which is not the window's. It follows when that is resized or turned. */
export function usePageSize() {
  const { width: windowWidth, height } = useWindowDimensions();
  const width = Math.min(windowWidth, maxPageWidth);
  return { width, height, left: (windowWidth - width) / 2, isNarrow: width < narrowPageWidth };
}
