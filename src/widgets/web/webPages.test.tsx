import { render } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';

import type { WebPageProps } from '../../platform/display/WebPage';
import { speak } from '../../shell/i18n';
import { unpacked } from '../../shell/routeParams';
import { settings } from '../../shell/settings';
import { ManualPage, NoticePage } from './webPages';

let drawn: WebPageProps;
const goBack = vi.fn();
vi.mock('../../platform/display/WebPage', () => ({
  WebPage({ ref, ...props }: WebPageProps & { ref: (page: object) => void }) {
    drawn = props;
    ref({ goBack });
    return null;
  },
}));
const uri = () => (drawn.source as { uri: string }).uri;

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_000, toFake: ['Date'] });
  return () => vi.useRealTimers();
});

test('the notice page follows the language, and loads again for nothing else', () => {
  speak('zh');
  const { rerender } = render(<NoticePage />);
  const { source } = drawn;
  expect(uri()).toBe(`${settings.noticeSite}?p=1700000000000`);
  vi.setSystemTime(1_700_000_099_000);
  rerender(<NoticePage />);
  expect(drawn.source).toBe(source);
  speak('en');
  rerender(<NoticePage />);
  expect(uri()).toBe(`${settings.noticeSite}/col.jsp?id=110&p=1700000000000`);
});

test('the manual steps back through its pages while it is in front', () => {
  speak('en');
  const params: { showBack?: boolean; navigateCaoZuoPress?: () => void } = {};
  let focused = true;
  const navigation = {
    setParams: (more: object) => void Object.assign(params, unpacked(more)),
    isFocused: () => focused,
  };
  render(<ManualPage navigation={navigation} />);
  expect(uri()).toBe(`${settings.manualSite}?lang=en&p=1700000000000`);
  const visit = (url: string, canGoBack: boolean) => drawn.onNavigationStateChange!({ url, canGoBack });

  visit(uri(), false);
  params.navigateCaoZuoPress!();
  expect([params.showBack, goBack.mock.calls.length]).toEqual([false, 0]);
  visit(`${settings.manualSite}/relay?lang=en`, true);
  params.navigateCaoZuoPress!();
  expect([params.showBack, goBack.mock.calls.length]).toEqual([true, 1]);
  const pressBack = () => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  pressBack();
  focused = false;
  pressBack();
  expect(goBack).toHaveBeenCalledTimes(2);
  visit(`${settings.manualSite}//?q=relay`, true);
  expect(params.showBack).toBe(false);
});
