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

test('an ad lies over the page only where it has an id and a size', () => {
  const closed = () => undefined;
  const { getByText } = render(
    <>
      <OrvikBanner codeId={7} adWidth={300.4} adHeight={50.5} onAdClose={closed} />
      <OrvikBanner codeId={7} adHeight={50}>
        <Text>beneath</Text>
      </OrvikBanner>
      <OrvikFeed adWidth={1} adHeight={1} />
      <OrvikFeed codeId="8" adNum={0} adWidth={1} adHeight={1} />
    </>,
  );
  expect(getByText('beneath')).toBeTruthy();
  expect(drawn.mock.calls).toEqual([
    ['banner', expect.objectContaining({ codeId: '7', adWidth: 300, adHeight: 51, onBannerClose: closed })],
    ['feed', expect.objectContaining({ codeId: '8', adNum: 1 })],
  ]);
});
