import { expect, test } from 'vitest';

import { mockNavigation } from '../../../testing/mocks';
import { mockCategories, userDevicePath, errorAnswer, setUpManagementTests } from '../../../testing/management';
import { flushPromises } from '../../../testing/time';
import { toasts } from '../../../widgets/overlay/overlays';
import { ShareList } from './ShareList';

setUpManagementTests();

test('removes a share, and reloads the screens below when it closes', async () => {
  const shares = [{ businessId: 'u1', phone: '+86-138' }];
  const { sentTexts, events, answers } = mockCategories({
    [userDevicePath('getDeviceShareUsers')]: () => ({ result: shares }),
    [userDevicePath('deleteDeviceShare')]: errorAnswer,
  });
  const screen = new ShareList(mockNavigation({ businessId: 'd1', nickName: 'Lamp' }));
  screen.mount();
  await flushPromises();
  screen.openRemoveShareDialog(shares[0]!);
  await screen.quXiaoFenXiang(screen.state.fenXiangRenBusinessId);
  expect([screen.state.fenXiangRen, toasts.middle?.text]).toEqual([shares, 'No']);
  answers[userDevicePath('deleteDeviceShare')] = () => ({ result: shares.pop() });
  await screen.quXiaoFenXiang('u1');
  await flushPromises();
  expect(sentTexts('deleteDeviceShare').at(-1)).toBe('{businessId:"d1",userBusinessId:"u1"}');
  expect(screen.state.fenXiangRen).toEqual([]);
  screen.unmount();
  expect(events).toEqual(['refSheBeiFenXiangToRen', 'refSheBeiZaiXian']);
});

test('does not show an empty list if there was no response, and can load it again', async () => {
  const { answers } = mockCategories();
  const screen = new ShareList(mockNavigation({ businessId: 'd1' }));
  screen.mount();
  expect(screen.state).toMatchObject({ fenXiangRen: undefined, hasLoadingFailed: false });
  await flushPromises();
  expect(screen.state).toMatchObject({ fenXiangRen: undefined, hasLoadingFailed: true });
  answers[userDevicePath('getDeviceShareUsers')] = { result: [null, { businessId: 'u1' }] };
  await screen.getSheBeiFenXiangToRen();
  expect(screen.state).toMatchObject({ fenXiangRen: [{ businessId: 'u1', phone: '' }], hasLoadingFailed: false });
});
