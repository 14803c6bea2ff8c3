import { expect, test } from 'vitest';

import { testPlace } from '../../../testing/desk';
import { desk, pass, path, refusal, testManagement } from '../../../testing/management';
import { toasts } from '../../../widgets/overlay/overlays';
import { ShareList } from './ShareList';

testManagement();

test('a share is taken back, and the screens below hear of the end', async () => {
  const shares = [{ businessId: 'u1', phone: '+86-138' }];
  const { sent, told, answers } = desk({
    [path('getDeviceShareUsers')]: () => ({ result: shares }),
    [path('deleteDeviceShare')]: refusal,
  });
  const screen = new ShareList(testPlace({ businessId: 'd1', nickName: 'Lamp' }));
  screen.begin();
  await pass();
  screen.askToRemove(shares[0]!);
  await screen.quXiaoFenXiang(screen.state.fenXiangRenBusinessId);
  expect([screen.state.fenXiangRen, toasts.middle?.text]).toEqual([shares, 'No']);
  answers[path('deleteDeviceShare')] = () => ({ result: shares.pop() });
  await screen.quXiaoFenXiang('u1');
  await pass();
  expect(sent('deleteDeviceShare').at(-1)).toBe('{businessId:"d1",userBusinessId:"u1"}');
  expect(screen.state.fenXiangRen).toEqual([]);
  screen.end();
  expect(told).toEqual(['refSheBeiFenXiangToRen', 'refSheBeiZaiXian']);
});

test('a list that is lost on its way is not an empty one, and can be asked for again', async () => {
  const { answers } = desk();
  const screen = new ShareList(testPlace({ businessId: 'd1' }));
  screen.begin();
  expect(screen.state).toMatchObject({ fenXiangRen: undefined, isLost: false });
  await pass();
  expect(screen.state).toMatchObject({ fenXiangRen: undefined, isLost: true });
  answers[path('getDeviceShareUsers')] = { result: [null, { businessId: 'u1' }] };
  await screen.getSheBeiFenXiangToRen();
  expect(screen.state).toMatchObject({ fenXiangRen: [{ businessId: 'u1', phone: '' }], isLost: false });
});
