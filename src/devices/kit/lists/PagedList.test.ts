/*
 * Drives a `PagedList` by hand: `setUp` keeps each page request open, and a test settles it
 * through `answer` when it chooses, so that answers can come late or out of order. The tests then
 * compare the flags that are `true`, the collected entries and the page numbers requested so far.
 */
import { expect, test, vi } from 'vitest';

import { PagedList, type PageResult } from './PagedList';

function setUp() {
  const screen = { isOpen: true };
  const requests: { page: number; answer: (result: PageResult<string>) => void }[] = [];
  const list = new PagedList<string>(screen, page => new Promise(answer => requests.push({ page, answer })));
  void list.getLogs();
  const answer = async (result: PageResult<string>, requestIndex = requests.length - 1) => {
    requests[requestIndex]!.answer(result);
    // Lets the rest of `getLogs` run, which was queued when the request was settled. Without this,
    // the checks would see the state from before the answer.
    await Promise.resolve();
  };
  // `page` and `list` are never `true`, so they drop out.
  const activeFlags = () => Object.entries(list.state).flatMap(([name, value]) => (value === true ? name : []));
  return { screen, list, answer, activeFlags, pages: () => requests.map(({ page }) => page) };
}

test('loads one more page at a time until a page is empty, and starts again after a reload', async () => {
  const { list, answer, activeFlags, pages } = setUp();
  expect(activeFlags()).toEqual(['chuShiHuaJiaZai']);
  await answer(['a']);
  expect(activeFlags()).toEqual([]);
  list.loadMore();
  // Ignored while page 2 is loading, so `pages()` holds 2 only once.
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

test('shows a refusal and requests the same page at the next tap; without a response, the spinner stays', async () => {
  const { list, answer, activeFlags, pages } = setUp();
  const showError = vi.fn<() => void>();
  await answer(['a']);
  list.loadMore();
  await answer({ showError });
  expect([activeFlags(), showError.mock.calls.length]).toEqual([[], 1]);
  list.loadMore();
  await answer(undefined);
  // The refusal takes `page` from 2 back to 1, so the next tap asks for 2 again.
  expect([activeFlags(), pages()]).toEqual([['isRefreshing'], [1, 2, 2]]);
});

test('ignores responses to requests from before a reload, and responses after the screen has closed', async () => {
  const { screen, list, answer, activeFlags } = setUp();
  const showError = vi.fn<() => void>();
  list.reload();
  list.reload();
  await answer(['old'], 0);
  // Index 0 is the first load and 1 the first reload; only the request at index 2 matches
  // `reloadCount`.
  await answer({ showError }, 1);
  expect(activeFlags()).toContain('chuShiHuaJiaZai');
  await answer(['new']);
  list.loadMore();
  screen.isOpen = false;
  await answer({ showError });
  expect(list.state.list).toEqual(['new']);
  expect(showError).not.toHaveBeenCalled();
});
