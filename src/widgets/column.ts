/** The app's own column: pages are drawn for a phone's width, and stand in the middle of a wider window or screen. */
import { useWindowDimensions } from 'react-native';

export const widestColumn = 480;
/** Of the smallest phones, where some texts must be smaller. */
const narrowColumn = 350;

/** The room of a page, which is not the window's. It follows when that is resized or turned. */
export function useColumn() {
  const { width: window, height } = useWindowDimensions();
  const width = Math.min(window, widestColumn);
  return { width, height, left: (window - width) / 2, narrow: width < narrowColumn };
}
