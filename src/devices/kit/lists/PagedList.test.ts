import { expect, test, vi } from 'vitest';

import { PagedList, type PageResult } from './PagedList';

function setUp() {
  const screen = { isOpen: true };
  const requests: { page: number; answer: (result: PageResult<string>) => void }[] = [];
  const list = new PagedList<string>(screen, page => new Promise(answer => requests.push({ page, answer })));
  void list.getLogs();
  const answer = async (result: PageResult<string>, requestIndex = requests.length - 1) => {
    requests[requestIndex]!.answer(result);
    await Promise.resolve();
  };
  const activeFlags = () => Object.entries(list.state).flatMap(([name, value]) => (value === true ? name : []));
  return { screen, list, answer, activeFlags, pages: () => requests.map(({ page }) => page) };
}

test('it grows by a tap, a short page is not the end, and a reload begins anew', async () => {
  const { list, answer, activeFlags, pages } = setUp();
  expect(activeFlags()).toEqual(['chuShiHuaJiaZai']);
  await answer(['a']);
  expect(activeFlags()).toEqual([]);
  list.loadMore();
  list.loadMore();
  expect(activeFlags()).toEqual(['isRefreshing']);
  await answer(['b']);
  list.loadMore();
  await answer([]);
  expect([list.state.list, activeFlags()]).toEqual([['a', 'b'], ['isJiaZaiWanCheng']]);

  list.reload();
  expect([list.state.list, activeFlags()]).toEqual([[], ['chuShiHuaJiaZai', 'isRefreshing']]);
  await answer([]);
  expect([activeFlags(), pages()]).toEqual([['wuShuJu'], [1, 2, 3, 1]]);
});

test('a refusal is told and is neither "no data" nor the end; without an answer the spinner stays', async () => {
  const { list, answer, activeFlags } = setUp();
  const tellRefusal = vi.fn<() => void>();
  await answer({ tellRefusal });
  expect([activeFlags(), tellRefusal.mock.calls.length]).toEqual([[], 1]);
  list.loadMore();
  await answer(undefined);
  expect([activeFlags(), list.state.page]).toEqual([['isRefreshing'], 2]);
});

test('nothing is heard that was asked before a reload, or comes after the closing', async () => {
  const { screen, list, answer, activeFlags } = setUp();
  const tellRefusal = vi.fn<() => void>();
  list.reload();
  list.reload();
  await answer(['old'], 0);
  await answer({ tellRefusal }, 1);
  expect(activeFlags()).toContain('chuShiHuaJiaZai');
  await answer(['new']);
  list.loadMore();
  screen.isOpen = false;
  await answer({ tellRefusal });
  expect(list.state.list).toEqual(['new']);
  expect(tellRefusal).not.toHaveBeenCalled();
});
