import { expect, test } from 'vitest';

import { emit } from '../../../shell/events';
import { discardBrokerCalls } from '../../../testing/mocks';
import {
  childDevice,
  commandText,
  mocks,
  sendChannels,
  openPanel,
  mac,
  openMulti,
  sendReport,
  takeCommands,
  setUpRegulatorTests,
} from '../../../testing/regulator';
import { advanceTime } from '../../../testing/time';

setUpRegulatorTests();

test('queries the status when it opens and after a screen above has closed, and sends beep and lock without a channel', () => {
  const screen = openMulti();
  emit('refDuoLuGaiLanParam');
  const setUp = ['+returnisonline 0', '+PROWT 0', commandText('find', '""')];
  expect(takeCommands()).toEqual([...setUp, ...setUp]);
  sendChannels();
  screen.toggleSetting('beep');
  screen.toggleSetting('lock');
  expect(takeCommands()).toEqual([commandText('beep', '0'), commandText('lock', '1')]);
});

test('shows no channels after an offline report, and queries them when the controller is back', async () => {
  const { screen } = openPanel.card();
  await advanceTime(2000);
  discardBrokerCalls();
  const stateAfter = async (topic: string, text: string) => {
    mocks.broker.deliver(topic + mac, text);
    await advanceTime(1000);
    return [screen.state.isOffline, screen.channels.length, takeCommands().some(command => command.includes('"find"'))];
  };
  expect(await stateAfter('returnisonline', '{isOnLine:false}')).toEqual([true, 0, false]);
  expect(await stateAfter('returnisonline', '{isOnLine:true}')).toEqual([false, 0, true]);
  await stateAfter('returnisonline', '{isOnLine:false}');
  expect(await stateAfter('PROWT', '{"method":"front","param":[null]}')).toEqual([false, 1, false]);
});

test('hides the overlay after any valid report, but changes the channels only if the report has a list of them', () => {
  const { screen } = openPanel.card();
  const stateAfter = (text: string) => {
    screen.wenDuSheBeiSetZong('beep', 0);
    mocks.broker.deliver(`PROWT${mac}`, text);
    return [screen.busy.state.kaiGuanZheZhao, screen.channels.length, screen.controllerState.beep];
  };
  expect(stateAfter('{"method":')).toEqual([true, 2, 1]);
  expect(stateAfter('{"method":"setting","param":[]}')).toEqual([false, 2, 1]);
  expect(stateAfter('{"method":"front","info":[0,0,0]}')).toEqual([false, 2, 1]);
  expect(stateAfter('{"method":"front","param":[]}')).toEqual([false, 0, NaN]);
});

test('opens no screen for a channel without a record or counts, and sends a typed value even if the channel has disappeared', () => {
  const { screen, panel } = openPanel.card();
  panel.openKeypad('first', 20);
  sendReport({ method: 'front', param: [null] });
  screen.keypad.handleConfirm('7');
  expect(takeCommands()).toEqual([commandText('stemp', '[1,7]')]);
  screen.channels[0]!.openList('timers');
  screen.openChannel(1);
  screen.openChannel(0);
  expect([screen.getChannelName(1), screen.navigation.openedRoutes]).toEqual([
    'Channel 2',
    [['Own', { shebeiValue: childDevice, isDuoLu: true, title: 'Bed' }]],
  ]);
});
