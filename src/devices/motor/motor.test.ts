import { beforeEach, describe, expect, test, vi } from 'vitest';

import { alerts, answerAlert } from '../../shell/alerts';
import { speak } from '../../shell/i18n';
import { brokerSteps, openDevicePage, testBackEnd, testBroker, testKeyboard, toasted } from '../../testing/desk';
import { testLan } from '../../testing/radios';
import { Motor } from './Motor';
import type { MotorValue } from './MotorDialogs';
import type { MotorField } from './MotorFields';

const mac = 'A4:C1:38:00:00:10';
let broker: ReturnType<typeof testBroker>;
let network: ReturnType<typeof testLan>;
let hideKeyboard: () => void;
let motor: Motor;

beforeEach(async () => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  vi.spyOn(Math, 'random').mockReturnValue(0);
  speak('en');
  toasted();
  broker = testBroker();
  network = testLan();
  hideKeyboard = testKeyboard();
  testBackEnd();
  motor = openDevicePage(Motor, { macAddress: mac, guJianDownLoadUrl: 'http://x/1.bin' });
  await vi.advanceTimersByTimeAsync(0);
});

const say = (verb: string, text: string) => broker.say(verb + mac, text);
/** 5.00 kHz between 50 Hz and 10.0 kHz; 45 % between 10 and 80. */
const usual = [0, 500, 1, 45, 1, 10, 80, 50, 0, 100, 2, 150, 1, 1, 20, 3, 0, 1, 0, 1, 1, 3, 1, 4, 0, 1, 0, 0, 1, 1, 0];
const listOf = (changed: Record<number, unknown> = {}) => JSON.stringify(Object.assign([...usual], changed));
const fine = { 0: 1, 3: 455, 5: 100, 6: 800 };
function report(changed?: Record<number, unknown>) {
  say('returnisonline', '{isOnLine:true,version:"V1.0.0"}');
  say('PROWT', `{param:${listOf(changed)},ERR:0}`);
  brokerSteps(mac);
}
/** Method and value of what has the commands' form to the byte; all else as it is. */
const commands = () =>
  brokerSteps(mac).map(step =>
    step.replace(/^APPWT 1 \{"method":"(.+?)","param":(.+),"time":17000000\d\d\}$/, '$1 $2'),
  );
function type(field: MotorField, text: string) {
  motor.fields.edit.focus(field, '');
  motor.fields.edit.type(field, text);
  hideKeyboard();
}
function enter(field: MotorValue, text: string, unit: number) {
  motor.dialogs.openValue(field);
  motor.dialogs.value.type(text);
  motor.dialogs.value.state.sliderUnit = unit;
  motor.dialogs.value.submit();
}
const isCovered = () => motor.busy.state.kaiGuanZheZhao;

describe('texts out', () => {
  test('opening', () => {
    expect(brokerSteps(mac)).toEqual([
      ...Array<string>(4).fill(`findisonline 1 {"method":"isOnline", "mac": "${mac}", "commandContent": ""}`),
      '+returnisonline 0',
      `APPWT 1 {"method":"find", "mac": "${mac}", "time":1700000000}`,
      '+PROWT 0',
      '+ClientProducerToServer 1',
      `findport 1 {"method":"find", "mac": "${mac}", commandContent: ""}`,
      '+returnport 0',
      'appport 1 {"IP": [10,0,0,7], "PORT": 50001}',
    ]);
  });

  const level = (output: 'brake' | 'dir', to: number) => () => {
    motor.dialogs.openLevel(output);
    motor.dialogs.state.inputVal = to;
    motor.dialogs.submitLevel();
  };
  const powerOn = () => {
    motor.powerOn.choose(0);
    motor.powerOn.confirm();
    vi.advanceTimersByTime(100);
  };
  test.each<[sent: string[], act: () => void, status?: Record<number, unknown>]>([
    [['pwm_sw close', 'pwm_sw open'], () => [motor.kaiGuan(), say('PROWT', `{param:${listOf()}}`), motor.kaiGuan()]],
    [['pwm_sw open'], () => motor.kaiGuan(), { 4: 0 }],
    [['mode 1'], () => [0, 1].forEach(mode => motor.setMode(mode ? 1 : 0))],
    [['lock 0'], () => motor.switchLock()],
    [['wechat 0'], () => motor.flip('wechat')],
    [['pon 0'], powerOn],
    [['fre [113,1]'], () => motor.releaseFreq(1013)],
    [['duty 61'], () => motor.releaseDuty(61)],
    [['fre [500,0]'], () => enter('freq', '500', 0)],
    [['fre [100,2]'], () => enter('freq', '20', 1)],
    [['fre [50,0]'], () => enter('freq', '5', 0)],
    [['fre [950,1]'], () => enter('freq', '9.5', 1)],
    [['f-n [500,0]'], () => enter('freqLowerLimit', '500', 0)],
    [['fre [900,1]', 'f-n [900,1]'], () => enter('freqLowerLimit', '9', 1)],
    [['f-u [200,2]'], () => enter('freqTopLimit', '20', 1)],
    [['fre [500,0]', 'f-u [500,0]'], () => enter('freqTopLimit', '500', 0)],
    [['dly [50,2]'], () => enter('yanShiTime', '5.0', 0)],
    [['dly [5,2]'], () => enter('yanShiTime', '.5', 0)],
    [['opt [30,3]'], () => enter('zuiDaTime', '30', 1)],
    [['duty 503'], () => type('duty', '50.3'), fine],
    [['duty 800'], () => type('duty', '90'), fine],
    [['duty 10'], () => type('duty', '')],
    [['d-u 100'], () => type('dutyTop', '150')],
    [['d-n 0'], () => type('dutyLower', '.')],
    [['st_time 999'], () => type('softStart', '1234')],
    [['sp_time 7'], () => type('softStop', '7.9')],
    [['dly_sw 0', 'dly_sw 1'], () => [motor.flip('dly_sw'), motor.flip('dly_sw')]],
    [['opt_sw 1', 'st_sw 0', 'sp_sw 1'], () => [motor.flip('opt_sw'), motor.flip('st_sw'), motor.flip('sp_sw')]],
    [['brake 0'], () => [motor.setSide('brake', 1), motor.setSide('brake', 0), motor.setSide('brake', 0)]],
    [['dir 1', 'dir 0'], () => [motor.setSide('dir', 1), motor.setSide('dir', 0)]],
    [['brake_t 0'], level('brake', 0)],
    [['dir_t 1'], level('dir', 1)],
    [['APPWT 1 {"method":"rate","param":56000, "time":1700000000}'], () => motor.dialogs.chooseRate(56000)],
    [['APPWT 1 {"method":"slaveadd","param":47, "time":1700000000}'], () => type('sheDingSheBeiDiZhiValue', '0a47')],
    [
      [`ServerProducerToClient 1 {"method":"update","MAC":"${mac}","codeurl":"http://x/1.bin"}`],
      () => motor.guJianShengJi(),
    ],
  ])('%j', (sent, act, status) => {
    report(status);
    act();
    expect(commands()).toEqual(sent);
    expect(isCovered()).toBe(true);
  });

  test('what is refused or abandoned stays unsent', () => {
    report();
    enter('freqLowerLimit', '11', 1);
    enter('freqTopLimit', '49', 0);
    expect(alerts.map(({ title }) => title)).toEqual(['Value Out Of Range!', 'Value Out Of Range!']);
    while (alerts.length) answerAlert();
    enter('zuiDaTime', '.', 0);
    vi.advanceTimersByTime(600);
    expect([toasted(), motor.dialogs.value.state.question?.name]).toEqual(['Cannot be empty', 'Max running time']);

    type('sheDingSheBeiDiZhiValue', '');
    expect(toasted()).toBe('Cannot be empty');
    for (const text of ['300', '0', '-5']) {
      motor.fields.edit.focus('sheDingSheBeiDiZhiValue', '1');
      motor.fields.edit.type('sheDingSheBeiDiZhiValue', text);
      expect([toasted(), motor.fields.edit.state.dangQianBianJiXiangValue]).toEqual(['Between 1~247', '1']);
    }
    type('softStart', '');
    expect(motor.fields.edit.shown('softStart', '3')).toBe('');
    for (const leave of [() => motor.dialogs.openValue('freq'), () => (motor.binding.state.isShowUpdateName = true)]) {
      motor.fields.edit.type('duty', '70');
      leave();
      hideKeyboard();
    }
    expect(commands()).toEqual([]);
  });

  test('a drag sends what was typed before, then its own frequency once it ends', () => {
    report();
    motor.fields.edit.type('duty', '70');
    motor.drag('freq', 1100);
    hideKeyboard();
    expect([commands(), motor.dragged.freq]).toEqual([['duty 70'], 1100]);
    motor.releaseFreq(1150);
    expect([commands(), motor.state.freq]).toEqual([['fre [250,1]'], { value: '2.50', unit: 1 }]);
  });

  test('before the first status only the user’s own choices go out', () => {
    brokerSteps(mac);
    motor.switchLock();
    expect(toasted()).toBe('Device not available online');
    motor.kaiGuan();
    motor.flip('st_sw');
    motor.setSide('dir', 1);
    motor.set('comp', 2);
    enter('freq', '5', 1);
    level('brake', 1)();
    motor.setMode(0);
    expect(commands()).toEqual(['mode 0']);
  });

  test('in an outage a command goes out once or never, and its dialog does not wait', async () => {
    report();
    Object.assign(broker, { up: false, reachable: false });
    enter('yanShiTime', '1', 0);
    await vi.advanceTimersByTimeAsync(500);
    expect([motor.dialogs.value.state.question, isCovered()]).toEqual([undefined, false]);
    broker.reachable = true;
    motor.kaiGuan();
    await vi.advanceTimersByTimeAsync(5000);
    expect(commands().filter(step => /^(dly|pwm_sw) /.test(step))).toEqual(['pwm_sw close']);
  });
});

describe('reports', () => {
  test('a status, and the duties after a change of mode', () => {
    report({ ...fine, 2: 7, 31: 19200, 32: 0 });
    expect(motor.state).toMatchObject({
      freq: { value: undefined },
      freqLowerLimit: { value: '50', unit: 0 },
      freqTopLimit: { value: '10.0', unit: 1 },
      freqSliderTopLimit: 1900,
      yanShiTime: { value: '1.50', unit: 0 },
      zuiDaTime: { value: '20', unit: 1 },
      ruanTingZhiTime: 4,
      weixinNotice: true,
      boTeLv: 19200,
      sheBeiDiZhi: 1,
      tongXunYiChang: false,
    });
    motor.setMode(0);
    expect(motor.state).toMatchObject({ duty: 45, dutyLowerLimit: 10, dutyTopLimit: 80 });
    motor.setMode(1);
    expect(motor.state).toMatchObject({ duty: 450, dutyLowerLimit: 100, dutyTopLimit: 800 });
  });

  test.each(['{}', '{ERR:1,param:[]}', '{ERR:2,param:"x"}', '{param:[{}]}'])('%s changes no reading', text => {
    report({ 31: 19200 });
    motor.set('control', 1);
    say('PROWT', text);
    expect(motor.state).toMatchObject({ duty: 45, kaiGuan: true, boTeLv: 19200, tongXunYiChang: true });
    expect(isCovered()).toBe(false);
  });

  test('its own datagrams count, but not for the Modbus row; closing ends the link', () => {
    report({ 31: 19200 });
    say('returnport', '{IP:"10.0.0.50",PORT:5000}');
    expect(network.sent.map(([to]) => to)).toEqual(['10.0.0.50:5000']);
    motor.kaiGuan();
    network.say(`{MAC:"another",ERR:0,param:${listOf({ 3: 11 })}}`);
    network.say('{MAC:');
    expect([motor.state.duty, isCovered()]).toEqual([45, true]);
    network.say(`{MAC:"${mac}",ERR:0,param:${listOf({ 3: 66, 31: 38400 })}}`);
    expect([motor.state.duty, motor.state.boTeLv, isCovered()]).toEqual([66, 19200, false]);
    motor.end();
    expect([network.sockets.size, vi.getTimerCount()]).toEqual([0, 0]);
  });

  test('an upgrade’s progress is no result', () => {
    const said = ['{method:"update",percent:3}', '{param:3}', '{param:2}'].map(text => {
      say('ClientProducerToServer', text);
      return toasted()?.trim();
    });
    expect(said).toEqual([undefined, 'upgrade fails, error code: 3', 'Upgrade completed']);
  });
});
