// @vitest-environment node
import { expect, test, vi } from 'vitest';

import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const { find, send } = setUpDeviceTests();
const logged = (name: string) => find(name).switchLog.entries.map(({ tp, cz }) => `${tp}:${cz}`);

test('a relay tells who switched it, and only when it really moved and was there', () => {
  const light = find('卧室调光灯');
  const operate = (to: string, more = '') =>
    send(light, 'ServerProducerToClient', `{"method":"operate","switch":"${to}"${more}}`);
  operate('open');
  operate('open');
  operate('close', ',"source":"timer"');
  send(light, 'setselflock', '{"method":"update","param":[1,2]}');
  operate('open');
  vi.advanceTimersByTime(2000);
  operate('open');
  light.online = false;
  vi.advanceTimersByTime(2000);
  expect(logged('卧室调光灯')).toEqual(['3:1', '2:0', '3:1', '4:0', '3:1']);
});

test('a thermostat tells of its regulation, its sensor and its stop', () => {
  const heater = find('客厅地暖');
  for (const reading of [10, 40, 10]) heater.applyControl('reading', reading);
  heater.applyControl('sensor', false);
  send(heater, 'APPWT', '{"method":"stop","param":1}');
  expect(logged('客厅地暖')).toEqual(['5:1', '5:0', '5:1', '40:0', '3:7']);
});

test('a supply tells which protection cut it off, and a PC what it was told to do', () => {
  send(find('Bench supply'), 'APPWT', '{"method":"S-OVP","param":1000}');
  expect(logged('Bench supply')).toEqual(['11:11']);
  for (const method of ['restart', 'poweron', 'forceoff'])
    send(find('Study PC'), 'ServerProducerToClient', `{"method":"${method}"}`);
  expect(logged('Study PC')).toEqual(['3:2', '3:4']);
});
