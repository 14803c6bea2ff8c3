import { render } from '@testing-library/react';
import { Text } from 'react-native';
import { expect, test, vi } from 'vitest';

import { OrvikBanner, OrvikFeed } from './ads';

const renderAd = vi.fn();
vi.mock('../platform/partners/adModule', () => {
  const mockView = (name: string) => (props: Record<string, unknown>) => {
    renderAd(name, props);
    return null;
  };
  return { adModule: { views: { OrvikBannerView: mockView('banner'), OrvikFeedView: mockView('feed') } } };
});

test('shows an ad only if it has an id and a size, and passes its events on', () => {
  const [onLoad, onShow, onError, onClick, onClose] = Array.from({ length: 5 }, () => vi.fn());
  const bannerHandlers = {
    onAdLoad: onLoad,
    onAdShow: onShow,
    onAdError: onError,
    onAdClick: onClick,
    onAdClose: onClose,
  };
  const feedHandlers = {
    onFeedLoad: onLoad,
    onFeedShow: onShow,
    onFeedError: onError,
    onFeedClick: onClick,
    onFeedClose: onClose,
  };
  const { getByText } = render(
    <>
      <OrvikBanner codeId={7} adWidth={300.4} adHeight={50.5} {...bannerHandlers} />
      <OrvikBanner codeId={7} adHeight={50}>
        <Text>content</Text>
      </OrvikBanner>
      <OrvikFeed adWidth={1} adHeight={1} />
      <OrvikFeed codeId="8" adNum={0} adWidth={1} adHeight={1} {...feedHandlers} />
    </>,
  );
  expect(getByText('content')).toBeTruthy();
  const renamedBannerHandlers = {
    onBannerLoad: onLoad,
    onBannerShow: onShow,
    onBannerError: onError,
    onBannerClick: onClick,
    onBannerClose: onClose,
  };
  expect(renderAd.mock.calls).toEqual([
    ['banner', expect.objectContaining({ codeId: '7', adWidth: 300, adHeight: 51, ...renamedBannerHandlers })],
    ['feed', expect.objectContaining({ codeId: '8', adNum: 1, ...feedHandlers })],
  ]);
});
