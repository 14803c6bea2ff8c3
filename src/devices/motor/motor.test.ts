import { beforeEach, describe, expect, test, vi } from 'vitest';

import { alerts, answerAlert } from '../../shell/alerts';
import { setLanguage } from '../../shell/i18n';
import {
  takeBrokerCalls,
  openDeviceScreen,
  mockBackEnd,
  mockBroker,
  mockKeyboard,
  takeToast,
  clearToasts,
  discardBrokerCalls,
} from '../../testing/mocks';
import { mockLan } from '../../testing/radios';
import { advanceTime, flushPromises } from '../../testing/time';
import { Motor } from './Motor';
import type { MotorValue } from './MotorDialogs';
import type { MotorField } from './MotorFields';

const mac = 'A4:C1:38:00:00:10';
let broker: ReturnType<typeof mockBroker>;
let network: ReturnType<typeof mockLan>;
let hideKeyboard: () => void;
let motor: Motor;

beforeEach(async () => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  vi.spyOn(Math, 'random').mockReturnValue(0);
  setLanguage('en');
  clearToasts();
  broker = mockBroker();
  network = mockLan();
  hideKeyboard = mockKeyboard();
  mockBackEnd();
  motor = openDeviceScreen(Motor, { macAddress: mac, guJianDownLoadUrl: 'http://x/1.bin' });
  await flushPromises();
});

const deliver = (topicPrefix: string, text: string) => broker.deliver(topicPrefix + mac, text);
/** The frequency is 5.00 kHz, from 50 Hz to 10.0 kHz. The duty cycle is 45 %, from 10 % to 80 %. */
const normalStatus = [
  0, 500, 1, 45, 1, 10, 80, 50, 0, 100, 2, 150, 1, 1, 20, 3, 0, 1, 0, 1, 1, 3, 1, 4, 0, 1, 0, 0, 1, 1, 0,
];
const statusList = (changed: Record<number, unknown> = {}) => JSON.stringify(Object.assign([...normalStatus], changed));
const fineMode = { 0: 1, 3: 455, 5: 100, 6: 800 };
function report(changed?: Record<number, unknown>) {
  deliver('returnisonline', '{isOnLine:true,version:"V1.0.0"}');
  deliver('PROWT', `{param:${statusList(changed)},ERR:0}`);
  discardBrokerCalls();
}
/** Returns the method and the value of commands that have exactly the usual format, and everything else in full. */
const takeCommands = () =>
  takeBrokerCalls(mac).map(step =>
    step.replace(/^APPWT 1 \{"method":"(.+?)","param":(.+),"time":17000000\d\d\}$/, '$1 $2'),
  );
function typeIntoField(field: MotorField, text: string) {
  motor.fields.pendingEdit.startEditing(field, '');
  motor.fields.pendingEdit.changeText(field, text);
  hideKeyboard();
}
function enterInDialog(field: MotorValue, text: string, unit: number) {
  motor.dialogs.openValueDialog(field);
  motor.dialogs.valueEdit.changeText(text);
  motor.dialogs.valueEdit.state.sliderUnit = unit;
  motor.dialogs.valueEdit.submit();
}
const isOverlayShown = () => motor.busy.state.kaiGuanZheZhao;

describe('commands', () => {
  test('subscribes and queries when it opens', () => {
    expect(takeBrokerCalls(mac)).toEqual([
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

  const chooseLevel = (output: 'brake' | 'dir', newLevel: number) => () => {
    motor.dialogs.openLevelPicker(output);
    motor.dialogs.state.inputVal = newLevel;
    motor.dialogs.sendActiveLevel();
  };
  const disablePowerOn = () => {
    motor.powerOn.choose(0);
    motor.powerOn.confirm();
    vi.advanceTimersByTime(100);
  };
  test('the overlay disappears when the motor has stored the power-on state', () => {
    report();
    disablePowerOn();
    report();
    expect(isOverlayShown()).toBe(true);
    report({ 17: 0 });
    expect(isOverlayShown()).toBe(false);
  });

  test.each<[sent: string[], action: () => void, status?: Record<number, unknown>]>([
    [
      ['pwm_sw close', 'pwm_sw open'],
      () => [motor.kaiGuan(), deliver('PROWT', `{param:${statusList()}}`), motor.kaiGuan()],
    ],
    [['pwm_sw open'], () => motor.kaiGuan(), { 4: 0 }],
    [['mode 1'], () => [0, 1].forEach(mode => motor.setMode(mode ? 1 : 0))],
    [['lock 0'], () => motor.toggleKeyLock()],
    [['wechat 0'], () => motor.toggleSwitch('wechat')],
    [['pon 0'], disablePowerOn],
    [['fre [113,1]'], () => motor.sendSliderFrequency(1013)],
    [['duty 61'], () => motor.sendSliderDuty(61)],
    [['fre [500,0]'], () => enterInDialog('freq', '500', 0)],
    [['fre [100,2]'], () => enterInDialog('freq', '20', 1)],
    [['fre [50,0]'], () => enterInDialog('freq', '5', 0)],
    [['fre [950,1]'], () => enterInDialog('freq', '9.5', 1)],
    [['f-n [500,0]'], () => enterInDialog('freqLowerLimit', '500', 0)],
    [['fre [900,1]', 'f-n [900,1]'], () => enterInDialog('freqLowerLimit', '9', 1)],
    [['f-u [200,2]'], () => enterInDialog('freqTopLimit', '20', 1)],
    [['fre [500,0]', 'f-u [500,0]'], () => enterInDialog('freqTopLimit', '500', 0)],
    [['dly [50,2]'], () => enterInDialog('yanShiTime', '5.0', 0)],
    [['dly [5,2]'], () => enterInDialog('yanShiTime', '.5', 0)],
    [['opt [30,0]'], () => enterInDialog('zuiDaTime', '0.5', 1)],
    [['duty 503'], () => typeIntoField('duty', '50.3'), fineMode],
    [['duty 800'], () => typeIntoField('duty', '90'), fineMode],
    [['duty 10'], () => typeIntoField('duty', '0')],
    [['d-u 100'], () => typeIntoField('dutyTop', '100')],
    [['d-n 0'], () => typeIntoField('dutyLower', '0')],
    [['st_time 999'], () => typeIntoField('softStart', '999')],
    [['sp_time 0'], () => typeIntoField('softStop', '0')],
    [['dly_sw 0', 'dly_sw 1'], () => [motor.toggleSwitch('dly_sw'), motor.toggleSwitch('dly_sw')]],
    [
      ['opt_sw 1', 'st_sw 0', 'sp_sw 1'],
      () => [motor.toggleSwitch('opt_sw'), motor.toggleSwitch('st_sw'), motor.toggleSwitch('sp_sw')],
    ],
    [
      ['brake 0'],
      () => [motor.setOutputState('brake', 1), motor.setOutputState('brake', 0), motor.setOutputState('brake', 0)],
    ],
    [['dir 1', 'dir 0'], () => [motor.setOutputState('dir', 1), motor.setOutputState('dir', 0)]],
    [['brake_t 0'], chooseLevel('brake', 0)],
    [['dir_t 1'], chooseLevel('dir', 1)],
    [['APPWT 1 {"method":"rate","param":56000, "time":1700000000}'], () => motor.dialogs.setBaudRate(56000)],
    [
      ['APPWT 1 {"method":"slaveadd","param":47, "time":1700000000}'],
      () => typeIntoField('sheDingSheBeiDiZhiValue', '0a47'),
    ],
    [
      [`ServerProducerToClient 1 {"method":"update","MAC":"${mac}","codeurl":"http://x/1.bin"}`],
      () => motor.guJianShengJi(),
    ],
  ])('sends %j and shows the overlay', (sent, action, status) => {
    report(status);
    action();
    expect(takeCommands()).toEqual(sent);
    expect(isOverlayShown()).toBe(true);
  });

  test('does not send invalid or unfinished entries', () => {
    report();
    const frequencies: MotorValue[] = ['freq', 'freqLowerLimit', 'freqTopLimit'];
    const invalidEntries: [fields: MotorValue[], text: string, unit: number][] = [
      [frequencies, '1500', 0],
      [frequencies, '-5', 0],
      [frequencies, '2.50', 0],
      [frequencies, '0.5', 1],
      [frequencies, '200', 1],
      [['freqLowerLimit'], '11', 1],
      [['freqTopLimit'], '49', 0],
      [['zuiDaTime'], '-3', 0],
      [['zuiDaTime'], '20000', 0],
      [['yanShiTime'], '10000', 1],
    ];
    for (const [fields, text, unit] of invalidEntries)
      for (const field of fields) {
        enterInDialog(field, text, unit);
        vi.advanceTimersByTime(600);
        expect(motor.dialogs.valueEdit.state).toMatchObject({ request: {}, inputVal: text });
        expect(alerts.slice()).toMatchObject([{ title: 'Value Out Of Range!' }]);
        answerAlert();
      }
    report({ ...fineMode, 9: 150, 10: 2 });
    enterInDialog('freq', '20', 1);
    expect(alerts).toHaveLength(1);
    answerAlert();
    report();
    enterInDialog('zuiDaTime', '.', 0);
    vi.advanceTimersByTime(600);
    expect([takeToast(), motor.dialogs.valueEdit.state.request?.name]).toEqual(['Cannot be empty', 'Max running time']);

    for (const field of ['sheDingSheBeiDiZhiValue', 'duty', 'dutyLower', 'dutyTop', 'softStart'] as const) {
      typeIntoField(field, '');
      expect([takeToast(), motor.fields.pendingEdit.getFieldText(field, '3')]).toEqual(['Cannot be empty', '3']);
    }
    for (const [field, text] of [
      ['dutyTop', '120'],
      ['dutyTop', '9'],
      ['dutyLower', '81'],
      ['dutyLower', '-1'],
      ['duty', '155'],
      ['duty', '-1'],
      ['duty', '45.5'],
      ['softStart', '0.5'],
      ['softStart', '1234'],
      ['softStop', '7.9'],
    ] as const) {
      typeIntoField(field, text);
      expect(takeToast()).toBe('Value Out Of Range!');
    }
    for (const text of ['300', '0', '-5']) {
      vi.advanceTimersByTime(1000);
      motor.fields.pendingEdit.startEditing('sheDingSheBeiDiZhiValue', '1');
      motor.fields.pendingEdit.changeText('sheDingSheBeiDiZhiValue', text);
      expect([takeToast(), motor.fields.pendingEdit.state.dangQianBianJiXiangValue]).toEqual(['Between 1~247', '1']);
    }
    for (const leave of [
      () => motor.dialogs.openValueDialog('freq'),
      () => (motor.binding.state.isShowUpdateName = true),
    ]) {
      motor.fields.pendingEdit.changeText('duty', '70');
      leave();
      hideKeyboard();
    }
    expect(takeCommands()).toEqual([]);
  });

  test('dragging a slider sends the text of the edited field, and releasing the slider sends the frequency', () => {
    report();
    motor.fields.pendingEdit.changeText('duty', '70');
    motor.onSliderDrag('freq', 1100);
    hideKeyboard();
    expect([takeCommands(), motor.draggedPositions.freq]).toEqual([['duty 70'], 1100]);
    motor.sendSliderFrequency(1150);
    expect([takeCommands(), motor.state.freq]).toEqual([['fre [250,1]'], { value: '2.50', unit: 1 }]);
  });

  test('before the first status, only the mode can be changed', () => {
    discardBrokerCalls();
    motor.toggleKeyLock();
    expect(takeToast()).toBe('Device not available online');
    motor.kaiGuan();
    motor.toggleSwitch('st_sw');
    motor.setOutputState('dir', 1);
    motor.sendOutputControl('comp', 2);
    enterInDialog('freq', '5', 1);
    chooseLevel('brake', 1)();
    motor.setMode(0);
    expect(takeCommands()).toEqual(['mode 0']);
  });

  test('an offline motor keeps its mode, but its controls stay if it is only offline for a moment', () => {
    report();
    vi.advanceTimersByTime(1000);
    deliver('returnisonline', '{isOnLine:false}');
    expect(motor.state.zaiXian).toBe(true);
    vi.advanceTimersByTime(1000);
    motor.setMode(1);
    expect([motor.state.workMode, takeCommands(), takeToast()]).toEqual([
      0,
      ['findisonline 1 {}'],
      'Device not available online',
    ]);
    expect(motor.state.guJianVersion).toBe('V1.0.0');
  });

  test('a command that waits for the connection is sent once or never, and its dialog closes anyway', async () => {
    report();
    Object.assign(broker, { isConnected: false, isReachable: false });
    enterInDialog('yanShiTime', '1', 0);
    await advanceTime(500);
    expect([motor.dialogs.valueEdit.state.request, isOverlayShown()]).toEqual([undefined, false]);
    broker.isReachable = true;
    motor.kaiGuan();
    await advanceTime(5000);
    expect(takeCommands().filter(step => /^(dly|pwm_sw) /.test(step))).toEqual(['pwm_sw close']);
  });
});

describe('reports', () => {
  test('parses the status, and converts the duty cycles when the mode changes', () => {
    report({ ...fineMode, 2: 7, 31: 19200, 32: 0 });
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

  test.each(['{}', '{ERR:1,param:[]}', '{ERR:2,param:"x"}', '{param:[{}]}'])(
    'the report %s, which has no status, changes no value',
    text => {
      report({ 31: 19200 });
      motor.sendOutputControl('control', 1);
      deliver('PROWT', text);
      expect(motor.state).toMatchObject({ duty: 45, kaiGuan: true, boTeLv: 19200, tongXunYiChang: true });
      expect(isOverlayShown()).toBe(false);
    },
  );

  test('applies datagrams from its own controller, except for the Modbus settings, and closes the socket', () => {
    report({ 31: 19200 });
    deliver('returnport', '{IP:"10.0.0.50",PORT:5000}');
    expect(network.sent.map(([to]) => to)).toEqual(['10.0.0.50:5000']);
    motor.kaiGuan();
    network.deliver(`{MAC:"another",ERR:0,param:${statusList({ 3: 11 })}}`);
    network.deliver('{MAC:');
    expect([motor.state.duty, isOverlayShown()]).toEqual([45, true]);
    network.deliver(`{MAC:"${mac}",ERR:0,param:${statusList({ 3: 66, 31: 38400 })}}`);
    expect([motor.state.duty, motor.state.boTeLv, isOverlayShown()]).toEqual([66, 19200, false]);
    motor.unmount();
    expect([network.sockets.size, vi.getTimerCount()]).toEqual([0, 0]);
  });

  test('does not mistake the progress of an upgrade for its result', () => {
    const toasts = ['{method:"update",percent:3}', '{param:3}', '{param:2}'].map(text => {
      deliver('ClientProducerToServer', text);
      return takeToast()?.trim();
    });
    expect(toasts).toEqual([undefined, 'upgrade fails, error code: 3', 'Upgrade completed']);
  });
});
