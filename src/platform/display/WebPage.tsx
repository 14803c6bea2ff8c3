/** A web page inside a screen. This form draws it in a frame, which lets the app see and steer pages of its own origin only. */
import { Component, type ComponentType, type Ref } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { View } from 'react-native';

export type WebPageSource = { uri: string } | { html: string };

/** Where the page stands. */
export interface WebPageLocation {
  url: string;
  canGoBack: boolean;
}
export interface WebPageError {
  code?: number;
  description?: string;
}

export interface WebPageProps {
  source: WebPageSource;
  style?: StyleProp<ViewStyle>;
  /** Both are on unless they are false. */
  scrollEnabled?: boolean;
  javaScriptEnabled?: boolean;
  /** Lets a page that came over HTTPS talk plain HTTP. Only Android knows it. */
  mixedContentMode?: 'always';
  /** What a phone shows at the page's edges. */
  bounces?: boolean;
  overScrollMode?: 'never';
  showsHorizontalScrollIndicator?: boolean;
  showsVerticalScrollIndicator?: boolean;
  /** Lets the page scroll within one of ours that scrolls. Only Android asks. */
  nestedScrollEnabled?: boolean;
  onLoadStart?: (location: WebPageLocation) => void;
  /** Follows a failed load too. */
  onLoadEnd?: (place: WebPageLocation) => void;
  onError?: (error: WebPageError) => void;
  /** A text that the page gave to `window.ReactNativeWebView.postMessage`. */
  onMessage?: (message: { data?: string }) => void;
  onNavigationStateChange?: (place: WebPageLocation) => void;
  /** The page's process was lost: Android's name for it and iOS's. */
  onRenderProcessGone?: () => void;
  onContentProcessDidTerminate?: () => void;
}

export interface WebPageHandle {
  reload(): void;
  goBack(): void;
  goForward(): void;
  /** Throws where the page takes no scripts. */
  injectJavaScript(script: string): void;
}

export type WebPageComponent = ComponentType<WebPageProps & { ref?: Ref<WebPageHandle> }>;

class FramedPage extends Component<WebPageProps> implements WebPageHandle {
  frame: HTMLIFrameElement | null = null;
  /** The frame's own history would mix with the app's: the browser's "back" has to reach the app first. */
  visitedUrls: string[] = [];
  visitedIndex = 0;

  override componentDidMount() {
    this.startFromSource();
  }

  override componentDidUpdate(previousProps: WebPageProps) {
    if (sourceUrl(previousProps.source) !== sourceUrl(this.props.source)) this.startFromSource();
  }

  startFromSource() {
    this.visitedUrls = [sourceUrl(this.props.source)];
    this.visitedIndex = 0;
    this.notifyLocation('onLoadStart');
  }

  currentLocation(): WebPageLocation {
    return { url: this.visitedUrls[this.visitedIndex]!, canGoBack: this.visitedIndex > 0 };
  }

  notifyLocation(event?: 'onLoadStart' | 'onLoadEnd') {
    this.props.onNavigationStateChange?.(this.currentLocation());
    if (event) this.props[event]?.(this.currentLocation());
  }

  goTo(index: number) {
    if (!this.frame || !this.visitedUrls[index]) return;
    this.visitedIndex = index;
    const url = this.visitedUrls[index];
    const [page, fragment] = url.split('#');
    // A mark within the page that is open loads nothing.
    if (fragment !== undefined && this.frame.contentDocument?.URL.split('#')[0] === page) this.notifyLocation();
    else this.notifyLocation('onLoadStart');
    this.frame.contentWindow!.location.replace(url);
  }

  reload = () => {
    if (!this.frame?.contentDocument) return this.goTo(this.visitedIndex);
    this.notifyLocation('onLoadStart');
    this.frame.contentWindow!.location.reload();
  };
  goBack = () => this.goTo(this.visitedIndex - 1);
  goForward = () => this.goTo(this.visitedIndex + 1);

  injectJavaScript = (script: string) => {
    const page = this.frame?.contentDocument;
    if (!page) throw new Error('The page takes no scripts');
    const element = page.createElement('script');
    element.textContent = script;
    page.documentElement.append(element);
    element.remove();
  };

  handleLoad = () => {
    const { url } = this.currentLocation();
    // A page of our own origin that can't be read is the browser's own error page.
    if (this.frame!.contentDocument) this.connectToPage(this.frame!.contentWindow as Window & typeof globalThis);
    else if (new URL(url, location.href).origin === location.origin)
      this.props.onError?.({ code: -1, description: `${url} did not load` });
    this.notifyLocation('onLoadEnd');
  };

  connectToPage(page: Window & typeof globalThis) {
    Object.assign(page, {
      ReactNativeWebView: { postMessage: (data: unknown) => this.props.onMessage?.({ data: String(data) }) },
    });
    // No browser tells of a frame's lost process; a page plays it by this event.
    page.addEventListener('renderprocessgone', () => this.props.onRenderProcessGone?.());
    // The app's own keys work also while the page has the focus.
    page.addEventListener('keydown', event => dispatchEvent(new KeyboardEvent('keydown', event)));
    page.navigation?.addEventListener('navigate', event => {
      const { url, sameDocument } = event.destination;
      if (event.navigationType !== 'push' || event.formData || event.downloadRequest !== null) return;
      if (sameDocument && !event.hashChange) return;
      event.preventDefault();
      this.visitedUrls.splice(this.visitedIndex + 1, Infinity, url);
      this.goTo(this.visitedIndex + 1);
    });
  }

  override render() {
    const { source, style, scrollEnabled, javaScriptEnabled } = this.props;
    return (
      <View style={[{ flex: 1, backgroundColor: '#fff' }, style]}>
        <iframe
          key={sourceUrl(source)}
          ref={frame => void (this.frame = frame)}
          title="page"
          {...('uri' in source ? { src: source.uri } : { srcDoc: source.html })}
          // Named only where scripts are off: browsers warn of a frame that may run scripts and share our origin.
          sandbox={javaScriptEnabled === false ? 'allow-same-origin allow-forms allow-popups' : undefined}
          scrolling={scrollEnabled === false ? 'no' : undefined}
          style={{ border: 0, width: '100%', height: '100%' }}
          onLoad={this.handleLoad}
        />
      </View>
    );
  }
}

const sourceUrl = (source: WebPageSource) => ('uri' in source ? source.uri : 'about:srcdoc');

export const WebPage = FramedPage as WebPageComponent;
