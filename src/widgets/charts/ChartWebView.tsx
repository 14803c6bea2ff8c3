/** A chart that ECharts draws in a web view. The page is loaded once, and then gets every new option as JSON. */
import type { EChartsOption } from 'echarts';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { View } from 'react-native';

import { WebPage, type WebPageSource } from '../../platform/display/WebPage';
import { useReliablePage } from '../web/useReliablePage';

/** Must contain plain values only: functions are lost when the option is sent to the page as JSON. */
export type ChartOption = EChartsOption;

export interface ChartWebViewProps {
  /** Whenever this is a new object, it is merged into the current chart. */
  option?: ChartOption;
  height?: number;
  /** Without it, the chart is as wide as its parent view. */
  width?: number;
  backgroundColor?: string;
  nestedScrollEnabled?: boolean;
  /** Runs for a tap into the plot, with the tapped values on both axes: `{ x, y }`. */
  onPress?: (message: unknown) => void;
  testID?: string;
}

export const ChartWebView = observer(function Chart({
  option,
  height,
  width,
  backgroundColor = 'transparent',
  nestedScrollEnabled,
  onPress,
  testID,
}: ChartWebViewProps) {
  const [source, setSource] = useState<WebPageSource>();
  /** How often a page has loaded. A new page is empty, and needs the option again. */
  const [loadCount, setLoadCount] = useState(0);
  const page = useReliablePage({ onLoadEnd: () => setLoadCount(count => count + 1), onMessage: handleMessage });

  useEffect(() => {
    // Loaded on demand, because this module contains all of ECharts.
    import('./chartPage').then(
      ({ HtmlWeb }) => setSource({ html: HtmlWeb() }),
      (error: unknown) => console.log('no chart page', error),
    );
  }, []);

  useEffect(() => {
    if (!loadCount || !option) return;
    const optionJson = JSON.stringify(option);
    // `draw` expects the JSON as a text, so the script needs it as a string literal.
    page.webView?.injectJavaScript(`window.draw && draw(${JSON.stringify(optionJson)}); true;`);
  }, [option, loadCount, page]);

  function handleMessage({ data = '' }: { data?: string }) {
    if (!onPress) return;
    let message: unknown;
    try {
      message = JSON.parse(data);
    } catch {
      return;
    }
    onPress(message);
  }
  return (
    <View testID={testID} style={{ height: height || 400, width: width || undefined, backgroundColor }}>
      {source ? (
        <WebPage
          {...page.webPageProps}
          key={page.webViewKey}
          source={source}
          style={{ backgroundColor }}
          scrollEnabled={false}
          bounces={false}
          overScrollMode="never"
          showsHorizontalScrollIndicator={false}
          showsVerticalScrollIndicator={false}
          nestedScrollEnabled={nestedScrollEnabled}
        />
      ) : null}
    </View>
  );
});
