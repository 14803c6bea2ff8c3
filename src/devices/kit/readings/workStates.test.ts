import { expect, test } from 'vitest';

import { huoQuGongZuoZhuangTaiTuBiao } from './workStates';

test('a tile without words can tell all states apart by their pictures', () => {
  const codes = [0, 1, 2, 3, 4, 5, 6, 7, 99];
  expect(new Set(codes.map(code => huoQuGongZuoZhuangTaiTuBiao(code)!.icon)).size).toBe(codes.length);
});
