// @vitest-environment node
import { describe, expect, test, vi } from 'vitest';

import { setUpDeviceTests } from '../setUpDeviceTests.mts';

const simulation = setUpDeviceTests();
const MINUTE = 60_000;

describe('the controller with two relays', () => {
  const getDevice = () => simulation.findDevice('浴室温湿度');
  // Without a matching report this is `undefined`, and the comparison in the test fails.
  const getLastReport = (verb: string) => simulation.getReports(getDevice(), `/return${verb}`).at(-1)!;
  // The keys have no quotation marks, so the message isn't strict JSON and the device has to
  // accept that.
  const send = (verb: string, content: string) =>
    simulation.send(getDevice(), `/${verb}`, `{method: "${verb}", mac: "<mac>", commandContent: ${content}}`);

  // One message can cause several reports, so some verbs have two rows. The values follow from a
  // reading of 23.4 °C and 51.2 %: 23.4 × 1.8 + 32 rounds to 74.1 °F, and a calibration by 2 gives
  // 53.2 %. A range of 25 to 30 switches the first relay on because 23.4 is below its start; 50 to
  // 40 switches the second on because 51.2 is above its start. A range with NaN leaves the old one
  // in place.
  test.each([
    ['findrhtemp', '""', 'rhtemp', { param: [23.4, 51.2, '0', '0'] }],
    ['findstartendrh', '""', 'startendrh', { param: [60, 45] }],
    ['settempunit', '"F"', 'tempunit', { unit: 'F' }],
    ['settempunit', '"F"', 'nowstatus', { type: 'wenshidu', params: { temp: 74.1, rh: 51.2, unit: 'F' } }],
    ['setrhtempmodel', '"S"', 'rhtempmodel', { model: 'S' }],
    ['setstartendtemp', '[25.277778,30.000000]', 'startendtemp', { param: [25.277778, 30] }],
    ['setstartendtemp', '[25.000000,30.000000]', 'rhtemp', { param: [23.4, 51.2, '1', '0'] }],
    ['setstartendrh', '[50,40]', 'rhtemp', { param: [23.4, 51.2, '0', '1'] }],
    ['setstartendrh', '[NaN,40]', 'startendrh', { param: [60, 45] }],
    ['setrealtemp', '-0.5', 'realtemp', { param: -0.5 }],
    ['setrealrh', '2', 'rhtemp', { param: [23.4, 53.2, '0', '0'] }],
    ['updatesdstatus', '[1,0]', 'sdstatus', { commandContent: [2, 0] }],
    ['setselflock', '["1","1","125"]', 'selflock', { commandContent: [1, 1, 125] }],
    ['findselflock', '"0"', 'selflock', { commandContent: [0, 0, 5] }],
  ])('answers %s with %s on %s', (verb, content, replyVerb, report) => {
    send(verb, content);
    expect(getLastReport(replyVerb)).toEqual(report);
  });

  test('switches only the inching relay off again, and never reports a range without a query', () => {
    send('setrhtempmodel', '"S"');
    send('setselflock', '["1","1","125"]');
    send('setjdqkg', '[1,1]');
    send('setjdqkg', '[2,1]');
    expect(getLastReport('jdqkg')).toEqual({ param: [1, 1] });
    // One second more than the 125 set above. The second relay must be off by then, while the
    // first stays on.
    vi.advanceTimersByTime(126_000);
    expect(getLastReport('rhtemp').param.slice(2)).toEqual(['1', '0']);
    // This looks at everything published in the test, which never asked for a range.
    expect(simulation.published.filter(({ topic }) => topic.includes('startend'))).toEqual([]);
  });

  test('reports the result of an upgrade, going offline and online, and the new version on its own topics', () => {
    simulation.send(
      getDevice(),
      'ServerProducerToClient',
      `{"method":"update","codeurl":"${getDevice().record.guJianDownLoadUrl}"}`,
    );
    vi.advanceTimersByTime(10_000);
    expect(getLastReport('update')).toEqual({ update: 2 });
    // Compares the whole list, so a repeated report or the reverse order fails too.
    expect(simulation.getReports(getDevice(), '/returnisonline').map(report => report['isOnLine'])).toEqual([
      false,
      true,
    ]);
    expect(getLastReport('version')).toEqual({ version: getDevice().record.guJianBanBen });
  });
});

function openDevice(name: string) {
  const device = simulation.findDevice(name);
  // The topic carries settings as well as the status, and only the status lacks a `method`. The
  // array becomes an object keyed by position, so that `toMatchObject` can check a few positions
  // without the rest.
  const getStatus = () =>
    Object.fromEntries(
      simulation
        .getReports(device, 'PROWT')
        .findLast(report => !report['method'])!
        .param.entries(),
    );
  // `param` is inserted as it is: `F` arrives without quotation marks, and a quoted string needs
  // them in the argument, as in `'"1"'`.
  const send = (method: string, param: string | number) =>
    simulation.send(device, 'APPWT', `{"method":"${method}","param":${param},"time":1}`);
  // Sends no query, so the device must have reported the change by itself.
  const getStatusAfter = (ms: number) => {
    simulation.clock.advance(ms);
    return getStatus();
  };
  return { device, status: getStatus, send, getStatusAfter };
}

test('the piano controller reports only about every 30 seconds', () => {
  vi.advanceTimersByTime(5 * MINUTE);
  // 300 s at 30 s each make 10 reports; as the interval is approximate, the last can fall outside.
  expect(simulation.getReports(simulation.findDevice('钢琴房'), 'PROWT').length).toBeOneOf([9, 10]);
});

test('the piano controller calibrates two sensors, converts temperatures, and switches an output off during its alarm', () => {
  const { device, status, send } = openDevice('钢琴房');
  send('fix-t', -0.5);
  send('fix-h', 5);
  // Readings and offsets are in tenths: -5 is the offset of -0.5, and 50 the offset of 5.
  expect(status()).toMatchObject({ 2: 1, 3: 213, 5: -5, 8: 1, 9: 612, 12: 50 });
  send('unit', 'F');
  send('oprate', 'X');
  // 21.3 °C becomes 70.3 °F. The offset is a difference, so it is only multiplied by 1.8, without
  // adding 32: -0.5 becomes -0.9. The humidity offset stays at 50.
  expect(status()).toMatchObject({ 0: 'A', 1: 'F', 3: 703, 4: 752, 5: -9, 12: 50 });
  device.applyControl('temperatureAlarm', true);
  // Only the output at position 2 goes off; the one at 8 stays on until its sensor is lost.
  expect(status()).toMatchObject({ 2: 0, 6: 1, 8: 1 });
  device.applyControl('sensor', false);
  expect(status()).toMatchObject({ 8: 0, 16: 1 });
});

describe('the cold store', () => {
  // A value that can't be applied still gets the current record as its answer. The delay of 400
  // exceeds the maximum of 300, so the valid temperatures beside it are dropped too.
  test.each([
    ['col_set', 0, 'col_set', [30, -5, -30, 1, 0, 7935]],
    ['col_set', '[120,35.0,-25.5]', 'col_set', [120, 35, -25.5, 1, 0, 7935]],
    ['col_set', '[400,35,-25]', 'col_set', [30, -5, -30, 1, 0, 7935]],
    ['col_ltpsw', 1, 'col_set', [30, -5, -30, 1, 1, 7935]],
    ['def_set', '[2.5,5.0,1.0]', 'def_set', [2.5, 5, 1, 425]],
    ['def_otpsw', 0, 'def_set', [3, 12, 0, 425]],
    ['wechat', '"1"', 'setting', [['深圳', 'Shenzhen'], 27, 1, 5, 1]],
  ])('answers %s with %s only with the record, without the MAC address', (method, value, replyMethod, param) => {
    openDevice('鲜切花冷库').send(method, value);
    // Exactly one message: the status follows a record only if the phase or the alarm has changed.
    expect(simulation.published.map(({ text }) => JSON.parse(text))).toEqual([{ method: replyMethod, param }]);
  });

  test('changes between standby, delay, cooling, defrost and drip according to its temperatures', () => {
    const { device, status, getStatusAfter } = openDevice('鲜切花冷库');
    const applyControl = (control: string, value: number) => {
      device.applyControl(control, value);
      return status();
    };
    expect(applyControl('reading', -20)).toMatchObject({ 1: 0, 14: 0 });
    // -4 is above the high alarm limit of -5, hence alarm 2 along with the cooling delay of 30 s.
    expect(applyControl('reading', -4)).toMatchObject({ 1: 1, 2: 30, 14: 2 });
    expect(getStatusAfter(30_000)).toMatchObject({ 1: 2, 2: 0 });
    expect(applyControl('coil', -26)).toMatchObject({ 1: 3 });
    // A coil at 8 ends the defrost, and the drip time of 3 minutes starts at 180 s.
    expect(applyControl('coil', 8)).toMatchObject({ 1: 4, 2: 180 });
    // The room is still too warm, but cooling has to go through its delay again.
    expect(getStatusAfter(3 * MINUTE)).toMatchObject({ 1: 1 });
  });

  test('cools and defrosts manually for the set times, and periodically unless defrosting is disabled', () => {
    const { status, send, getStatusAfter } = openDevice('鲜切花冷库');
    send('c_mode', 0);
    send('c_man_t', 1);
    send('d_mode', 0);
    // Defrosting takes precedence over cooling. Position 19 counts minutes of cooling, and
    // position 20 seconds of defrosting: 20 × 60 = 1200.
    expect(status()).toMatchObject({ 1: 3, 19: 60, 20: 1200 });
    // The cooling time runs on during the defrost, so 40 of its 60 minutes are left.
    expect(getStatusAfter(20 * MINUTE)).toMatchObject({ 1: 4, 19: 40, 20: 0 });
    expect(getStatusAfter(40 * MINUTE)).toMatchObject({ 1: 0, 19: 0 });

    send('d_mode', 2);
    // A defrost of 10 minutes every 2 hours, counted from this message.
    send('cy_modify', '[2,10]');
    expect(getStatusAfter(119 * MINUTE)[1]).toBe(0);
    expect(getStatusAfter(MINUTE)[1]).toBe(3);
    expect(getStatusAfter(10 * MINUTE)[1]).toBe(4);
    send('def_sw', 0);
    // 130 minutes have passed since the cycle was set, so this ends at 245, five minutes after the
    // second defrost was due at 240.
    expect(getStatusAfter(115 * MINUTE)[1]).toBe(0);
  });
});
