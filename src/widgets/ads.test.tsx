import { render } from '@testing-library/react';
import { Text } from 'react-native';
import { expect, test, vi } from 'vitest';

import { OrvikBanner, OrvikFeed } from './ads';

const drawn = vi.fn();
vi.mock('../platform/partners/adModule', () => {
  const view = (name: string) => (props: Record<string, unknown>) => {
    drawn(name, props);
    return null;
  };
  return { adModule: { views: { OrvikBannerView: view('banner'), OrvikFeedView: view('feed') } } };
});

test('an ad lies over the page only where it has an id and a size, and tells what becomes of it', () => {
  const [load, show, error, click, close] = Array.from({ length: 5 }, () => vi.fn());
  const bannerTells = { onAdLoad: load, onAdShow: show, onAdError: error, onAdClick: click, onAdClose: close };
  const feedTells = {
    onFeedLoad: load,
    onFeedShow: show,
    onFeedError: error,
    onFeedClick: click,
    onFeedClose: close,
  };
  const { getByText } = render(
    <>
      <OrvikBanner codeId={7} adWidth={300.4} adHeight={50.5} {...bannerTells} />
      <OrvikBanner codeId={7} adHeight={50}>
        <Text>beneath</Text>
      </OrvikBanner>
      <OrvikFeed adWidth={1} adHeight={1} />
      <OrvikFeed codeId="8" adNum={0} adWidth={1} adHeight={1} {...feedTells} />
    </>,
  );
  expect(getByText('beneath')).toBeTruthy();
  const banner = {
    onBannerLoad: load,
    onBannerShow: show,
    onBannerError: error,
    onBannerClick: click,
    onBannerClose: close,
  };
  expect(drawn.mock.calls).toEqual([
    ['banner', expect.objectContaining({ codeId: '7', adWidth: 300, adHeight: 51, ...banner })],
    ['feed', expect.objectContaining({ codeId: '8', adNum: 1, ...feedTells })],
  ]);
});
