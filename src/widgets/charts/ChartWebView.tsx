/** A chart that ECharts draws in a web view. The page loads once; every option reaches it as JSON. */
import type { EChartsOption } from 'echarts';
import { useEffect, useRef, useState } from 'react';
import { View } from 'react-native';

import { WebPage, type WebPageHandle, type WebPageSource } from '../../platform/display/WebPage';

/** Plain values only: a function in it does not reach the page. */
export type ChartOption = EChartsOption;

export interface ChartWebViewProps {
  /** Each new object is merged into the chart that is shown. */
  option?: ChartOption;
  height?: number;
  /** Without one it is as wide as its parent. */
  width?: number;
  backgroundColor?: string;
  nestedScrollEnabled?: boolean;
  /** Gets what the page tells: at a tap into the plot its place on both axes, as `{ x, y }`. */
  onPress?: (message: unknown) => void;
  testID?: string;
}

export function ChartWebView({
  option,
  height,
  width,
  backgroundColor = 'transparent',
  nestedScrollEnabled,
  onPress,
  testID,
}: ChartWebViewProps) {
  const page = useRef<WebPageHandle>(null);
  const [source, setSource] = useState<WebPageSource>();
  /** A page that has loaded anew is empty again. */
  const [loadCount, setLoadCount] = useState(0);

  useEffect(() => {
    // Large enough to stay out of every screen's own code.
    import('./chartPage').then(
      ({ HtmlWeb }) => setSource({ html: HtmlWeb() }),
      (error: unknown) => console.log('no chart page', error),
    );
  }, []);

  useEffect(() => {
    if (!loadCount || !option) return;
    page.current?.injectJavaScript(`window.draw && draw(${JSON.stringify(JSON.stringify(option))}); true;`);
  }, [option, loadCount]);

  const reload = () => page.current?.reload();
  const handleMessage = ({ data = '' }: { data?: string }) => {
    if (!onPress) return;
    let message: unknown;
    try {
      message = JSON.parse(data);
    } catch {
      return;
    }
    onPress(message);
  };
  return (
    <View testID={testID} style={{ height: height || 400, width: width || undefined, backgroundColor }}>
      {source ? (
        <WebPage
          ref={page}
          source={source}
          style={{ backgroundColor }}
          scrollEnabled={false}
          bounces={false}
          overScrollMode="never"
          showsHorizontalScrollIndicator={false}
          showsVerticalScrollIndicator={false}
          nestedScrollEnabled={nestedScrollEnabled}
          onMessage={handleMessage}
          onLoadEnd={() => setLoadCount(count => count + 1)}
          onRenderProcessGone={reload}
          onContentProcessDidTerminate={reload}
        />
      ) : null}
    </View>
  );
}
