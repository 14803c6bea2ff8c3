import { expect, test } from 'vitest';

import { huoQuGongZuoZhuangTaiTuBiao } from './workStates';

test('each work state has its own icon, because some tiles show no text', () => {
  const codes = [0, 1, 2, 3, 4, 5, 6, 7, 99];
  expect(new Set(codes.map(code => huoQuGongZuoZhuangTaiTuBiao(code)!.icon)).size).toBe(codes.length);
});
