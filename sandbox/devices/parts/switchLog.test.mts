// @vitest-environment node
import { expect, test, vi } from 'vitest';

import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const { findDevice, send } = setUpDeviceTests();
/**
 * Shows each entry as "cause:action", so "3:1" means that the app switched a relay on.
 */
const getLogEntries = (name: string) => findDevice(name).switchLog.entries.map(({ tp, cz }) => `${tp}:${cz}`);

test('a relay logs who switched it, but only if its state changed and it was online', () => {
  const light = findDevice('卧室调光灯');
  const operate = (to: string, extraFields = '') =>
    send(light, 'ServerProducerToClient', `{"method":"operate","switch":"${to}"${extraFields}}`);
  operate('open');
  // The relay is already on, so this command adds no entry.
  operate('open');
  operate('close', ',"source":"timer"');
  send(light, 'setselflock', '{"method":"update","param":[1,2]}');
  operate('open');
  vi.advanceTimersByTime(2000);
  operate('open');
  light.online = false;
  // No second "4:0" follows this wait, because nothing is logged while the device is offline.
  vi.advanceTimersByTime(2000);
  expect(getLogEntries('卧室调光灯')).toEqual(['3:1', '2:0', '3:1', '4:0', '3:1']);
});

test('a thermostat logs when it heats, loses its sensor or gets an emergency stop', () => {
  const heater = findDevice('客厅地暖');
  for (const reading of [10, 40, 10]) heater.applyControl('reading', reading);
  // The last reading of 10 has left the heating on, so losing the sensor switches it off and logs
  // "40:0". The stop then only adds its own action 7.
  heater.applyControl('sensor', false);
  send(heater, 'APPWT', '{"method":"stop","param":1}');
  expect(getLogEntries('客厅地暖')).toEqual(['5:1', '5:0', '5:1', '40:0', '3:7']);
});

test('a supply logs which protection switched it off, and a PC stick logs its commands', () => {
  send(findDevice('Bench supply'), 'APPWT', '{"method":"S-OVP","param":1000}');
  expect(getLogEntries('Bench supply')).toEqual(['11:11']);
  for (const method of ['restart', 'poweron', 'forceoff'])
    send(findDevice('Study PC'), 'ServerProducerToClient', `{"method":"${method}"}`);
  // Three commands leave only two entries, both with the app as the cause.
  expect(getLogEntries('Study PC')).toEqual(['3:2', '3:4']);
});
