import { expect, test } from 'vitest';

import { emit } from '../../../shell/events';
import {
  childDevice,
  command,
  mocks,
  sendChannels,
  openers,
  mac,
  openMulti,
  sendReport,
  takeCommands,
  setUpRegulatorTests,
} from '../../../testing/regulator';

setUpRegulatorTests();

test('asks at its opening and when a page above has closed; its own keys go bare', () => {
  const screen = openMulti();
  emit('refDuoLuGaiLanParam');
  const setUp = ['+returnisonline 0', '+PROWT 0', command('find', '""')];
  expect(takeCommands()).toEqual([...setUp, ...setUp]);
  sendChannels();
  screen.toggleSetting('beep');
  screen.toggleSetting('lock');
  expect(takeCommands()).toEqual([command('beep', '0'), command('lock', '1')]);
});

test('is offline once that is said, until the controller speaks again', () => {
  const screen = openMulti();
  const isOfflineAfter = (topic: string, text: string) => {
    mocks.broker.deliver(topic + mac, text);
    return screen.state.isOffline;
  };
  expect([isOfflineAfter('returnisonline', '{isOnLine:false}'), isOfflineAfter('PROWT', '{"method":"front"}')]).toEqual(
    [true, false],
  );
});

test('any readable message lowers the cover, and only a list of channels changes them', () => {
  const { screen } = openers.card();
  const stateAfter = (text: string) => {
    screen.wenDuSheBeiSetZong('beep', 0);
    mocks.broker.deliver(`PROWT${mac}`, text);
    return [screen.busy.state.kaiGuanZheZhao, screen.channels.length, screen.info.beep];
  };
  expect(stateAfter('{"method":')).toEqual([true, 2, 1]);
  expect(stateAfter('{"method":"setting","param":[]}')).toEqual([false, 2, 1]);
  expect(stateAfter('{"method":"front","info":[0,0,0]}')).toEqual([false, 2, 1]);
  expect(stateAfter('{"method":"front","param":[]}')).toEqual([false, 0, NaN]);
});

test('a channel without a record or without counts opens nothing, and one that vanishes still takes its entry', () => {
  const { screen, panel } = openers.card();
  panel.openKeypad('first', 20);
  sendReport({ method: 'front', param: [null] });
  screen.keypad.handleConfirm('7');
  expect(takeCommands()).toEqual([command('stemp', '[1,7]')]);
  screen.channels[0]!.openList('timers');
  screen.openChannel(1);
  screen.openChannel(0);
  expect([screen.channelName(1), screen.navigation.openedRoutes]).toEqual([
    'Channel 2',
    [['Own', { shebeiValue: childDevice, isDuoLu: true, title: 'Bed' }]],
  ]);
});
