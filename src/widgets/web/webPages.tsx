/** The maker's own pages inside the app: notices, and the product manual with its way back through the pages visited. */
import { useEffect, useRef, useState } from 'react';

import { onBackKey } from '../../platform/input/onBackKey';
import type { WebPageLocation } from '../../platform/display/WebPage';
import { globals } from '../../shell/globals';
import { packParams } from '../../shell/routeParams';
import { settings } from '../../shell/settings';
import type { ReliablePage } from './ReliablePage';
import { ReliableWebView } from './ReliableWebView';

/** Keeps the browser from showing what it stored at an earlier visit. */
const usePageToken = () => useState(() => Date.now())[0];

/** The address follows the language also while the page is open. */
export function NoticePage() {
  const pageToken = usePageToken();
  const address = settings.noticeSite + (globals.curYuYan === 'zh' ? '' : '/col.jsp?id=110');
  return <ReliableWebView uri={`${address}${address.includes('?') ? '&' : '?'}p=${pageToken}`} />;
}

/** What the manual asks of the stack that it lies in. The header draws its back arrow from the parameters. */
export interface ManualPageProps {
  navigation: {
    setParams(params: { showBack: boolean; navigateCaoZuoPress?: () => void }): void;
    isFocused(): boolean;
  };
}

const stripTrailingSlash = (address: string) => address.split('?')[0]!.replace(/\/+$/, '');

export function ManualPage({ navigation }: ManualPageProps) {
  const pageToken = usePageToken();
  const [docUrl] = useState(
    () => `${settings.manualSite}?lang=${globals.curYuYan === 'zh' ? 'zh' : 'en'}&p=${pageToken}`,
  );
  const page = useRef<ReliablePage>(null);
  const canGoBack = useRef(false);

  useEffect(() => {
    const handleBack = () => {
      // The page stays open below others, whose back key it must not take.
      if (!canGoBack.current || !navigation.isFocused()) return false;
      page.current?.goBack();
      return true;
    };
    navigation.setParams(packParams({ showBack: false, navigateCaoZuoPress: () => void handleBack() }));
    return onBackKey(handleBack);
  }, [navigation]);

  const handleNavStateChange = (location: WebPageLocation) => {
    canGoBack.current = location.canGoBack;
    navigation.setParams({ showBack: stripTrailingSlash(location.url) !== stripTrailingSlash(docUrl) });
  };
  return <ReliableWebView ref={page} uri={docUrl} onNavigationStateChange={handleNavStateChange} />;
}
