import { expect, test, vi } from 'vitest';

import { GrowingList, type PageAnswer } from './GrowingList';

function setUp() {
  const screen = { isOpen: true };
  const asked: { page: number; answer: (given: PageAnswer<string>) => void }[] = [];
  const list = new GrowingList<string>(screen, page => new Promise(answer => asked.push({ page, answer })));
  void list.getLogs();
  const answer = async (given: PageAnswer<string>, request = asked.length - 1) => {
    asked[request]!.answer(given);
    await Promise.resolve();
  };
  const flags = () => Object.entries(list.state).flatMap(([name, value]) => (value === true ? name : []));
  return { screen, list, answer, flags, pages: () => asked.map(({ page }) => page) };
}

test('it grows by a tap, a short page is not the end, and a reload begins anew', async () => {
  const { list, answer, flags, pages } = setUp();
  expect(flags()).toEqual(['chuShiHuaJiaZai']);
  await answer(['a']);
  expect(flags()).toEqual([]);
  list.more();
  list.more();
  expect(flags()).toEqual(['isRefreshing']);
  await answer(['b']);
  list.more();
  await answer([]);
  expect([list.state.list, flags()]).toEqual([['a', 'b'], ['isJiaZaiWanCheng']]);

  list.reload();
  expect([list.state.list, flags()]).toEqual([[], ['chuShiHuaJiaZai', 'isRefreshing']]);
  await answer([]);
  expect([flags(), pages()]).toEqual([['wuShuJu'], [1, 2, 3, 1]]);
});

test('a refusal is told and is neither "no data" nor the end; without an answer the spinner stays', async () => {
  const { list, answer, flags } = setUp();
  const tellRefusal = vi.fn<() => void>();
  await answer({ tellRefusal });
  expect([flags(), tellRefusal.mock.calls.length]).toEqual([[], 1]);
  list.more();
  await answer(undefined);
  expect([flags(), list.state.page]).toEqual([['isRefreshing'], 2]);
});

test('nothing is heard that was asked before a reload, or comes after the closing', async () => {
  const { screen, list, answer, flags } = setUp();
  const tellRefusal = vi.fn<() => void>();
  list.reload();
  list.reload();
  await answer(['old'], 0);
  await answer({ tellRefusal }, 1);
  expect(flags()).toContain('chuShiHuaJiaZai');
  await answer(['new']);
  list.more();
  screen.isOpen = false;
  await answer({ tellRefusal });
  expect(list.state.list).toEqual(['new']);
  expect(tellRefusal).not.toHaveBeenCalled();
});
