/** Shows a web page inside a screen, in the phone's web view. */
import { WebView } from 'react-native-webview';

import type { WebPageComponent } from './WebPage';

export const WebPage = (({ onLoadStart, onLoadEnd, onError, onMessage, ref, ...rest }) => (
  <WebView
    {...rest}
    ref={ref as never}
    onLoadStart={event => onLoadStart?.(event.nativeEvent)}
    onLoadEnd={event => onLoadEnd?.(event.nativeEvent)}
    onError={event => onError?.(event.nativeEvent)}
    onMessage={event => onMessage?.(event.nativeEvent)}
  />
)) satisfies WebPageComponent;
