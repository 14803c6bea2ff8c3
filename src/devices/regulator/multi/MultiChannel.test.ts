import { expect, test } from 'vitest';

import { emit } from '../../../shell/events';
import {
  child,
  command,
  desk,
  front,
  hosts,
  mac,
  openMulti,
  say,
  sent,
  testRegulator,
} from '../../../testing/regulator';

testRegulator();

test('asks at its opening and when a page above has closed; its own keys go bare', () => {
  const screen = openMulti();
  emit('refDuoLuGaiLanParam');
  const setUp = ['+returnisonline 0', '+PROWT 0', command('find', '""')];
  expect(sent()).toEqual([...setUp, ...setUp]);
  front();
  screen.flip('beep');
  screen.flip('lock');
  expect(sent()).toEqual([command('beep', '0'), command('lock', '1')]);
});

test('is offline once that is said, until the controller speaks again', () => {
  const screen = openMulti();
  const after = (topic: string, text: string) => {
    desk.broker.say(topic + mac, text);
    return screen.state.isOffline;
  };
  expect([after('returnisonline', '{isOnLine:false}'), after('PROWT', '{"method":"front"}')]).toEqual([true, false]);
});

test('any readable message lowers the cover, and only a list of channels changes them', () => {
  const { screen } = hosts.card();
  const after = (text: string) => {
    screen.wenDuSheBeiSetZong('beep', 0);
    desk.broker.say(`PROWT${mac}`, text);
    return [screen.busy.state.kaiGuanZheZhao, screen.channels.length, screen.info.beep];
  };
  expect(after('{"method":')).toEqual([true, 2, 1]);
  expect(after('{"method":"setting","param":[]}')).toEqual([false, 2, 1]);
  expect(after('{"method":"front","info":[0,0,0]}')).toEqual([false, 2, 1]);
  expect(after('{"method":"front","param":[]}')).toEqual([false, 0, NaN]);
});

test('a channel without a record or without counts opens nothing, and one that vanishes still takes its entry', () => {
  const { screen, panel } = hosts.card();
  panel.edit('first', 20);
  say({ method: 'front', param: [null] });
  screen.keypad.handleConfirm('7');
  expect(sent()).toEqual([command('stemp', '[1,7]')]);
  screen.channels[0]!.openList('timers');
  screen.openChannel(1);
  screen.openChannel(0);
  expect([screen.nameOf(1), screen.place.opened]).toEqual([
    'Channel 2',
    [['Own', { shebeiValue: child, isDuoLu: true, title: 'Bed' }]],
  ]);
});
