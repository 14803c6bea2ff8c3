import { expect, test } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import type { ApiResult } from '../../../shell/backEnd/rest';
import { mockNavigation } from '../../../testing/mocks';
import { NewCategory } from './NewCategory';

class Page extends Screen {}

test('clears the typed name once it is saved, unless the user has already typed the next one', async () => {
  const page = new Page(mockNavigation());
  const createdWhileWaiting: boolean[] = [];
  let answer!: (result: ApiResult | undefined) => void;
  const category = new NewCategory(
    page,
    isStillWaiting => createdWhileWaiting.push(isStillWaiting()),
    () => new Promise(resolve => (answer = resolve)),
  );
  const { state } = category;
  const addCategory = async (result: ApiResult | undefined, meanwhile = () => {}) => {
    state.xinJianSheBeiMingCheng = 'Attic';
    const adding = category.tianJiaXinFenLei();
    meanwhile();
    answer(result);
    await adding;
    await new Promise(resolve => setTimeout(resolve));
    return state.xinJianSheBeiMingCheng;
  };
  expect(await addCategory(undefined)).toBe('Attic');
  expect(await addCategory({ success: true })).toBe('');
  const typeNextName = () => {
    page.waitingOverlay.hide!();
    state.xinJianSheBeiMingCheng = 'Cell';
  };
  expect(await addCategory({ success: true }, typeNextName)).toBe('Cell');
  expect(createdWhileWaiting).toEqual([true, false]);
});
