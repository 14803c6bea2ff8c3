import { expect, test } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import type { ApiResult } from '../../../shell/backEnd/rest';
import { testPlace } from '../../../testing/desk';
import { NewCategory } from './NewCategory';

class Page extends Screen {}

test('a late answer leaves the next name alone, and a refused name comes back to be mended', async () => {
  const answers: ((made: ApiResult | undefined) => void)[] = [];
  const category = new NewCategory(
    new Page(testPlace()),
    () => undefined,
    () => new Promise(resolve => answers.push(resolve)),
  );
  const { state } = category;
  const add = async (name: string, answer: ApiResult | undefined, next: string) => {
    state.xinJianSheBeiMingCheng = name;
    const adding = category.tianJiaXinFenLei();
    state.xinJianSheBeiMingCheng += next;
    answers.pop()!(answer);
    await adding;
    return state.xinJianSheBeiMingCheng;
  };
  expect(await add('Attic', { success: true }, 'Cell')).toBe('Cell');
  expect(await add('Attic', undefined, 'Cell')).toBe('Cell');
  expect(await add('Attic', undefined, '')).toBe('Attic');
});
