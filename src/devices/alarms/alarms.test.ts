import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { ScreenNavigation, Screen } from '../../navigation/Screen';
import { emit } from '../../shell/events';
import { setLanguage } from '../../shell/i18n';
import { type BackEndRequest, mockBackEnd, mockNavigation, takeToast, clearToasts } from '../../testing/mocks';
import { advanceTime, flushPromises } from '../../testing/time';
import { channelsInColumnOrder } from '../kit/settings/noticeChannels';
import { NoticeItems } from './NoticeItems';
import { Receivers } from './Receivers';

const list = '/api/userDevice/queryPropertiesList';
const add = '/api/userDevice/addProperty';
const remove = '/api/userDevice/delProperty';
const count = '/api/userDevice/getCurUserServiceSurplusCount';
const config = '/api/user/getSysConfig';
const expired = { success: false, result: null, errorMsg: ['Please login again'] };
const ids = { sheBeiBusinessId: 'd', productBusinessId: 'p' };

let backEnd: ReturnType<typeof mockBackEnd>;
let storedValues: Record<string, string[]>;
let opened: Screen;
beforeEach(() => {
  vi.useFakeTimers();
  setLanguage('en');
  clearToasts();
  storedValues = {};
  backEnd = mockBackEnd({
    [list]: ({ query }: BackEndRequest) =>
      (storedValues[query.type!] ?? []).map((propertiesValue, n) => ({
        propertiesValue,
        businessId: `${query.type}-${n}`,
      })),
    [add]: { successMsg: ['Added'] },
    [remove]: {},
    [count]: { result: 12 },
    [config]: { result: '[{"key":"1N","name":"Hot"},{"key":2,"name":"Cold"}]' },
  });
});
afterEach(() => opened.unmount());

/** Returns the requests since the last call. */
async function takeRequests() {
  await flushPromises();
  return backEnd.requestLines.splice(0).map(address => address.replace('POST ', ''));
}
function open<S extends Screen>(Class: new (navigation: ScreenNavigation<never>) => S, type = '1') {
  const navigation = mockNavigation({ ...ids, type });
  const screen = new Class(navigation as never);
  opened = screen;
  screen.mount();
  return { screen, openedRoutes: navigation.openedRoutes };
}

test.each([
  ['1', 3, 'Phone'],
  ['2', 4, 'Sms'],
  ['3', 5, 'Email'],
  ['4', 6, 'Wechat'],
])(
  'loads the receivers of type %s and their credits, and opens the screen where the user can buy credits',
  async (type, businessType, shop) => {
    const { screen, openedRoutes } = open(Receivers, type);
    const countRequest = `${count}?type=${businessType}&productBusinessId=p&deviceBusinessId=d`;
    const ordersRequest = '/api/wxPay/searchWxpayUniOrders?currentPage=1&pageSize=20';
    expect(await takeRequests()).toEqual([`${list}?deviceBusinessId=d&type=${type}`, ordersRequest, countRequest]);
    screen.openPurchase();
    emit('refGouMaiPinCi');
    expect(await takeRequests()).toEqual([countRequest, ordersRequest]);
    expect([openedRoutes, screen.isWechat]).toEqual([[[`SheBeiCaoZuoGouMai${shop}AlarmScreen`, ids]], type === '4']);
  },
);

test('removes spaces from a new receiver and refuses an empty one, and only a refused change opens the sign-in', async () => {
  Object.assign(backEnd.answers, { [list]: expired, [count]: expired, [remove]: expired });
  const { screen, openedRoutes } = open(Receivers, '3');
  await takeRequests();
  expect([screen.state.propertiesList, screen.state.dangQianShengYuCiShu, openedRoutes]).toEqual([undefined, '', []]);

  screen.state.tianJiaVisable = true;
  screen.addReceiver();
  expect([takeToast(), screen.state.tianJiaVisable, await takeRequests()]).toEqual(['内容不能为空', true, []]);
  screen.state.tianJiaProperty = ' a +b&type=1';
  screen.addReceiver();
  expect([await takeRequests(), takeToast()]).toEqual([
    [`${add}?deviceBusinessId=d&property=a%2Bb%26type%3D1&type=3`, `${list}?deviceBusinessId=d&type=3`],
    'Added',
  ]);
  expect(screen.state).toMatchObject({ tianJiaVisable: false, tianJiaProperty: '' });

  screen.state.receiverToDelete = { businessId: 'r', propertiesValue: 'x' };
  screen.deleteReceiver();
  // The list is also loaded again if the back end has refused the change.
  const reload = `${list}?deviceBusinessId=d&type=3`;
  expect([await takeRequests(), openedRoutes]).toEqual([
    [`${remove}?businessId=r`, reload],
    [['SignedOut', undefined]],
  ]);
});

test.each([
  ['refused', { success: false, errorMsg: ['no address'] }, { tianJiaVisable: true, tianJiaProperty: 'me@home,com' }],
  ['not answered', undefined, { tianJiaVisable: true, tianJiaProperty: 'me@home,com' }],
  ['refused for an expired sign-in', expired, { tianJiaVisable: false, tianJiaProperty: '' }],
])('keeps the typed receiver if the user can try again: %s', async (_, answer, formState) => {
  if (answer) backEnd.answers[add] = answer;
  else delete backEnd.answers[add];
  const { screen } = open(Receivers, '3');
  Object.assign(screen.state, { tianJiaVisable: true, tianJiaProperty: 'me@home,com' });
  screen.addReceiver();
  await takeRequests();
  expect(screen.state).toMatchObject(formState);
});

test('keeps the next receiver that the user has typed while a slow response was on its way', async () => {
  backEnd.answers[add] = () => new Promise(resolve => setTimeout(resolve, 500, {}));
  const { screen } = open(Receivers, '3');
  Object.assign(screen.state, { tianJiaVisable: true, tianJiaProperty: 'first' });
  screen.addReceiver();
  screen.waitingOverlay.hide!();
  screen.state.tianJiaProperty = 'second';
  await advanceTime(500);
  expect(screen.state).toMatchObject({ tianJiaVisable: true, tianJiaProperty: 'second' });
});

const describeCheckboxes = (screen: NoticeItems) =>
  channelsInColumnOrder
    .map(channel =>
      screen
        .getChannelItems(channel)
        ?.map(({ businessId }) => (businessId ? 'x' : '-'))
        .join(''),
    )
    .join(' ');

test('shows the entries of the back end as checked boxes, and uses the type 14 for the third column', async () => {
  storedValues = { 11: ['other', '2'], 14: ['1N', '1N'] };
  const { screen } = open(NoticeItems);
  expect(await takeRequests()).toEqual([
    `${config}?configKey=p`,
    ...[11, 12, 13, 14].map(type => `${list}?deviceBusinessId=d&type=${type}`),
  ]);
  expect(describeCheckboxes(screen)).toBe('-x -- x- --');

  const third = channelsInColumnOrder[2]!;
  const reload = `${list}?deviceBusinessId=d&type=14`;
  await screen.toggleCheckbox(third, screen.getChannelItems(third)![1]!);
  expect(await takeRequests()).toEqual([`${add}?deviceBusinessId=d&property=2&type=14`, reload]);
  expect(describeCheckboxes(screen)).toBe('-x -- x- --');
  // Another phone has checked the same box.
  storedValues[14]!.push('2', '2');
  await screen.toggleCheckbox(third, { key: '2' });
  expect((await takeRequests()).at(-1)).toBe(`${remove}?businessId=14-3`);
  backEnd.answers[list] = expired;
  await screen.toggleCheckbox(third, screen.getChannelItems(third)![0]!);
  expect([await takeRequests(), describeCheckboxes(screen)]).toEqual([
    [`${remove}?businessId=14-0`, reload],
    '-x --  --',
  ]);
  expect(screen.hasLoadingFailed).toBe(true);
  backEnd.answers[list] = [];
  await screen.loadNoticeItems();
  await takeRequests();
  expect([screen.hasLoadingFailed, describeCheckboxes(screen)]).toEqual([false, '-- -- -- --']);
});

test.each([
  // `null` is an empty list.
  [null, false, false],
  [{ success: false }, true, true],
  // The old receivers stay while the request is repeated.
  [undefined, true, false],
])(
  'after the response %j, offers to load the receivers again: %s. If they were loaded before: %s',
  async (answer, isOfferedAtFirst, isOfferedLater) => {
    const loadEntries = backEnd.answers[list]!;
    const { screen } = open(Receivers);
    const isRetryOffered = async (nextAnswer: typeof loadEntries) => {
      backEnd.answers[list] = nextAnswer;
      screen.loadReceivers();
      await takeRequests();
      return screen.state.hasLoadingFailed;
    };
    expect([
      await isRetryOffered(() => answer),
      await isRetryOffered(loadEntries),
      await isRetryOffered(() => answer),
    ]).toEqual([isOfferedAtFirst, false, isOfferedLater]);
  },
);

test.each([
  [null, 0],
  ['', 0],
  ['{"key":"1N"}', 0],
  ['[{', undefined],
  ['[{"key":"","name":"Hot"}]', 1],
])('parses the alarms in the configuration %j, and sends no empty key', async (result, items) => {
  backEnd.answers[config] = { result };
  const { screen } = open(NoticeItems);
  await takeRequests();
  expect([screen.state.itemsNotice?.length, screen.state.hasLoadingFailed]).toEqual([items, items === undefined]);
  await screen.toggleCheckbox(channelsInColumnOrder[0]!, { key: '' });
  expect([takeToast(), await takeRequests()]).toEqual(['The content cannot be empty', []]);
});
