import { expect, test } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import type { ApiResult } from '../../../shell/backEnd/rest';
import { testPlace } from '../../../testing/desk';
import { NewCategory } from './NewCategory';

class Page extends Screen {}

test('what comes late leaves the next name alone and opens nothing, and a refused name stays to be mended', async () => {
  const page = new Page(testPlace());
  const made: boolean[] = [];
  let answer!: (made: ApiResult | undefined) => void;
  const category = new NewCategory(
    page,
    isAwaited => made.push(isAwaited()),
    () => new Promise(resolve => (answer = resolve)),
  );
  const { state } = category;
  const add = async (result: ApiResult | undefined, meanwhile = () => {}) => {
    state.xinJianSheBeiMingCheng = 'Attic';
    const adding = category.tianJiaXinFenLei();
    meanwhile();
    answer(result);
    await adding;
    await new Promise(resolve => setTimeout(resolve));
    return state.xinJianSheBeiMingCheng;
  };
  expect(await add(undefined)).toBe('Attic');
  expect(await add({ success: true })).toBe('');
  const next = () => {
    page.awaited.lift!();
    state.xinJianSheBeiMingCheng = 'Cell';
  };
  expect(await add({ success: true }, next)).toBe('Cell');
  expect(made).toEqual([true, false]);
});
