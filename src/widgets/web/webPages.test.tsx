import { render } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import type { WebPageProps } from '../../platform/display/WebPage';
import { setLanguage } from '../../shell/i18n';
import { unpackParams } from '../../shell/routeParams';
import { settings } from '../../shell/settings';
import { ManualPage, NoticePage } from './webPages';

let webPageProps: WebPageProps;
const goBack = vi.fn();
vi.mock('../../platform/display/WebPage', () => ({
  WebPage({ ref, ...props }: WebPageProps & { ref: (page: object) => void }) {
    webPageProps = props;
    ref({ goBack });
    return null;
  },
}));
const uri = () => (webPageProps.source as { uri: string }).uri;

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_000, toFake: ['Date'] });
  return () => vi.useRealTimers();
});

test('the notice page loads again when the language changes, and at no other render', () => {
  setLanguage('zh');
  const { rerender } = render(<NoticePage />);
  const { source } = webPageProps;
  expect(uri()).toBe(`${settings.noticeSite}?p=1700000000000`);
  vi.setSystemTime(1_700_000_099_000);
  rerender(<NoticePage />);
  expect(webPageProps.source).toBe(source);
  setLanguage('en');
  rerender(<NoticePage />);
  expect(uri()).toBe(`${settings.noticeSite}/col.jsp?id=110&p=1700000000000`);
});

test('the back arrow and the back key go back within the manual, unless another screen covers it', () => {
  setLanguage('en');
  const params: { showBack?: boolean; navigateCaoZuoPress?: () => void } = {};
  let isFocused = true;
  const navigation = {
    setParams: (newParams: object) => void Object.assign(params, unpackParams(newParams)),
    isFocused: () => isFocused,
  };
  render(<ManualPage navigation={navigation} />);
  expect(uri()).toBe(`${settings.manualSite}?lang=en&p=1700000000000`);
  const openAddress = (url: string, canGoBack: boolean) => webPageProps.onNavigationStateChange!({ url, canGoBack });

  openAddress(uri(), false);
  params.navigateCaoZuoPress!();
  expect([params.showBack, goBack.mock.calls.length]).toEqual([false, 0]);
  openAddress(`${settings.manualSite}/relay?lang=en`, true);
  params.navigateCaoZuoPress!();
  expect([params.showBack, goBack.mock.calls.length]).toEqual([true, 1]);
  const pressBack = () => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  pressBack();
  isFocused = false;
  pressBack();
  expect(goBack).toHaveBeenCalledTimes(2);
  openAddress(`${settings.manualSite}//?q=relay`, true);
  expect(params.showBack).toBe(false);
});
