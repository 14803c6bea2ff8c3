/**
 * Shows a web page inside a screen. In a browser, this is an iframe, so the app can only control and observe pages of
 * its own origin.
 */
import { Component, type ComponentType, type Ref } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { View } from 'react-native';

export type WebPageSource = { uri: string } | { html: string };

/** The page that is currently open. */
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
  /** `scrollEnabled` and `javaScriptEnabled` default to true. */
  scrollEnabled?: boolean;
  javaScriptEnabled?: boolean;
  /** Allows plain HTTP content in an HTTPS page. Android only. */
  mixedContentMode?: 'always';
  /** Scroll effects and scroll bars. Phones only. */
  bounces?: boolean;
  overScrollMode?: 'never';
  showsHorizontalScrollIndicator?: boolean;
  showsVerticalScrollIndicator?: boolean;
  /** Lets the page scroll inside a scroll view of the app. Only Android needs this. */
  nestedScrollEnabled?: boolean;
  onLoadStart?: (location: WebPageLocation) => void;
  /** Also runs after a failed load. */
  onLoadEnd?: (location: WebPageLocation) => void;
  onError?: (error: WebPageError) => void;
  /** Runs when the page sends a text with `window.ReactNativeWebView.postMessage`. */
  onMessage?: (message: { data?: string }) => void;
  onNavigationStateChange?: (location: WebPageLocation) => void;
  /** Runs when the page's process has crashed, on Android. */
  onRenderProcessGone?: () => void;
  /** Runs when the page's process has crashed, on an iPhone. */
  onContentProcessDidTerminate?: () => void;
}

export interface WebPageHandle {
  reload(): void;
  goBack(): void;
  goForward(): void;
  /** Throws if the page accepts no scripts. */
  injectJavaScript(script: string): void;
}

export type WebPageComponent = ComponentType<WebPageProps & { ref?: Ref<WebPageHandle> }>;

class FramedPage extends Component<WebPageProps> implements WebPageHandle {
  frame: HTMLIFrameElement | null = null;
  /**
   * URLs for `goBack` and `goForward`. The frame's own history can't be used, because it is part of the browser's
   * history: the browser's back button would go back in the frame instead of in the app.
   */
  visitedUrls: string[] = [];
  visitedIndex = 0;

  override componentDidMount() {
    this.resetHistory();
  }

  override componentDidUpdate(previousProps: WebPageProps) {
    if (sourceUrl(previousProps.source) !== sourceUrl(this.props.source)) this.resetHistory();
  }

  resetHistory() {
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

  goToVisitedUrl(index: number) {
    if (!this.frame?.isConnected || !this.visitedUrls[index]) return;
    this.visitedIndex = index;
    const url = this.visitedUrls[index];
    const [page, fragment] = url.split('#');
    // A link to a fragment of the open page loads nothing.
    if (fragment !== undefined && this.frame.contentDocument?.URL.split('#')[0] === page) this.notifyLocation();
    else this.notifyLocation('onLoadStart');
    this.frame.contentWindow!.location.replace(url);
  }

  reload = () => {
    if (!this.frame?.contentDocument) return this.goToVisitedUrl(this.visitedIndex);
    this.notifyLocation('onLoadStart');
    this.frame.contentWindow!.location.reload();
  };
  goBack = () => this.goToVisitedUrl(this.visitedIndex - 1);
  goForward = () => this.goToVisitedUrl(this.visitedIndex + 1);

  injectJavaScript = (script: string) => {
    if (!this.frame?.isConnected) return;
    const page = this.frame.contentDocument;
    if (!page) throw new Error('The page runs no scripts of the app');
    const element = page.createElement('script');
    element.textContent = script;
    page.documentElement.append(element);
    element.remove();
  };

  handleLoad = () => {
    const { url } = this.currentLocation();
    // A page of our own origin should be readable. If it isn't, the browser shows its error page instead.
    if (this.frame!.contentDocument) this.connectToPage(this.frame!.contentWindow as Window & typeof globalThis);
    else if (new URL(url, location.href).origin === location.origin)
      this.props.onError?.({ code: -1, description: `${url} did not load` });
    this.notifyLocation('onLoadEnd');
  };

  connectToPage(page: Window & typeof globalThis) {
    Object.assign(page, {
      ReactNativeWebView: { postMessage: (data: unknown) => this.props.onMessage?.({ data: String(data) }) },
    });
    // Browsers don't report a crash of a frame's process. A page can simulate one with this event. As on a phone, the
    // web view then stays empty and ignores all calls.
    page.addEventListener('renderprocessgone', () => {
      this.frame!.remove();
      this.props.onRenderProcessGone?.();
    });
    // When a page changes its address by script, Android reports the start of a load, but no end. Replace the entry
    // in the frame's history instead of adding one, because the browser's back button would otherwise go back in the
    // frame.
    page.history.pushState = (...entry) => {
      page.history.replaceState(...entry);
      this.visitedUrls.splice(this.visitedIndex + 1, Infinity, page.location.href);
      this.visitedIndex++;
      this.notifyLocation('onLoadStart');
    };
    // Forward all keys, so that the app's keyboard shortcuts also work while the page has the focus.
    page.addEventListener('keydown', event => dispatchEvent(new KeyboardEvent('keydown', event)));
    // Open links with `goToVisitedUrl`, so that they don't become part of the browser's history. The browser itself
    // handles forms, downloads and changes that the page makes to its own history.
    page.navigation?.addEventListener('navigate', event => {
      const { url, sameDocument } = event.destination;
      if (event.navigationType !== 'push' || event.formData || event.downloadRequest !== null) return;
      if (sameDocument && !event.hashChange) return;
      event.preventDefault();
      this.visitedUrls.splice(this.visitedIndex + 1, Infinity, url);
      this.goToVisitedUrl(this.visitedIndex + 1);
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
          // Set only when scripts are off, because browsers warn about a sandboxed frame that may run scripts and has
          // our own origin.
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
