/** The manufacturer's web pages inside the app: the notices and the product manual. */
import { useEffect, useRef, useState } from 'react';

import { onBackKey } from '../../platform/input/onBackKey';
import type { WebPageLocation } from '../../platform/display/WebPage';
import { globals } from '../../shell/globals';
import { packParams } from '../../shell/routeParams';
import { settings } from '../../shell/settings';
import type { ReliablePage } from './ReliablePage';
import { ReliableWebView } from './ReliableWebView';

/** Returns a number that is new at every visit. In the URL, it keeps the browser from showing a cached page. */
function usePageToken(): number {
  const [pageToken] = useState(() => Date.now());
  return pageToken;
}

/** If the language changes while the page is open, the page loads again in the new language. */
export function NoticePage() {
  const pageToken = usePageToken();
  const address = settings.noticeSite + (globals.curYuYan === 'zh' ? '' : '/col.jsp?id=110');
  const separator = address.includes('?') ? '&' : '?';
  return <ReliableWebView uri={`${address}${separator}p=${pageToken}`} />;
}

export interface ManualPageProps {
  navigation: {
    /**
     * `showBack` shows a back arrow in the header. `navigateCaoZuoPress` runs when the user taps on it ("cao zuo" means
     * operation).
     */
    setParams(params: { showBack: boolean; navigateCaoZuoPress?: () => void }): void;
    isFocused(): boolean;
  };
}

/** Removes the query and the slashes at the end of an address. */
const stripTrailingSlash = (address: string) => address.split('?')[0]!.replace(/\/+$/, '');

export function ManualPage({ navigation }: ManualPageProps) {
  const pageToken = usePageToken();
  const [docUrl] = useState(
    () => `${settings.manualSite}?lang=${globals.curYuYan === 'zh' ? 'zh' : 'en'}&p=${pageToken}`,
  );
  const page = useRef<ReliablePage>(null);
  const canGoBack = useRef(false);

  useEffect(() => {
    /** Returns whether the manual has gone back to its previous page. */
    const handleBack = () => {
      // The manual stays open while another screen covers it. The back key then belongs to that screen.
      if (!canGoBack.current || !navigation.isFocused()) return false;
      page.current?.goBack();
      return true;
    };
    navigation.setParams(packParams({ showBack: false, navigateCaoZuoPress: handleBack }));
    return onBackKey(handleBack);
  }, [navigation]);

  const handleNavStateChange = (location: WebPageLocation) => {
    canGoBack.current = location.canGoBack;
    navigation.setParams({ showBack: stripTrailingSlash(location.url) !== stripTrailingSlash(docUrl) });
  };
  return <ReliableWebView ref={page} uri={docUrl} onNavigationStateChange={handleNavStateChange} />;
}
