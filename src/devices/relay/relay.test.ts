import { beforeEach, describe, expect, test, vi } from 'vitest';

import { alerts, answerAlert } from '../../shell/alerts';
import { emit } from '../../shell/events';
import { setLanguage } from '../../shell/i18n';
import { mqttClient } from '../../shell/links/mqtt';
import {
  takeBrokerCalls,
  mockBackEnd,
  mockBroker,
  openDeviceScreen,
  takeToast,
  clearToasts,
  discardBrokerCalls,
} from '../../testing/mocks';
import { flushPromises } from '../../testing/time';
import type { DeviceParams } from '../record';
import { OfflineController } from './OfflineController';
import { PcStick } from './PcStick';
import { RelaySwitch } from './RelaySwitch';

const mac = 'A4:C1:38:00:00:01';
const device = {
  macAddress: mac,
  /** The latest firmware version. */
  guJianBanBen: 'V1.3.5',
  /** The URL of the firmware. The quotes must be escaped in the command. */
  guJianDownLoadUrl: 'http://x/"1".bin',
};

let broker: ReturnType<typeof mockBroker>;
beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  setLanguage('en');
  clearToasts();
  broker = mockBroker();
  mockBackEnd();
});

const takeCalls = () => takeBrokerCalls(mac);
const deliver = (topicPrefix: string, text: string) => broker.deliver(topicPrefix + mac, text);

/** What the screens of devices with a status list send when they open. */
const statusListSetup = [
  `findisonline 1 {method: "isOnline", mac: "${mac}", commandContent: ""}`,
  '+returnisonline 0',
  'ServerProducerToClient 0 {"method": "find", "time": 1700000000.25}',
  '+ClientProducerToServer 0',
  '+returnversion 1',
  '+returnupdate 1',
  '+returnpwmduty 1',
  `readpwmduty 1 {method: "readpwmduty", mac: "${mac}", commandContent: ""}`,
];
const uploadCommand = `ServerProducerToClient 1 {"method":"upload","MAC":"${mac}","codeurl":"http://x/\\"1\\".bin"}`;

describe('commands', () => {
  test('a relay gets its commands in exactly this form', () => {
    const screen = openDeviceScreen(RelaySwitch, device);
    expect(takeCalls()).toEqual([
      `findisonline 1 {method: "isOnline", mac: "${mac}", commandContent: ""}`,
      '+returnisonline 0',
      `findnowstatus 1 {method: "getStatus", mac: "${mac}", commandContent: "","time":1700000000}`,
      '+returnnowstatus 1',
      '+returnversion 1',
      '+returnupdate 1',
      `findsdstatus 1 {method: "findsdstatus", mac: "${mac}"}`,
      '+returnsdstatus 1',
      '+returnselflock 1',
      '+returnpwmduty 1',
      `readpwmduty 1 {method: "readpwmduty", mac: "${mac}", commandContent: ""}`,
    ]);
    screen.kaiGuan();
    expect(takeCalls()).toEqual([]);
    deliver('returnnowstatus', '{"switch":"close"}');
    screen.kaiGuan();
    // The relay sent this report before the tap, so it doesn't change what the screen shows.
    deliver('returnnowstatus', '{"switch":"close"}');
    screen.kaiGuan();
    deliver('returnisonline', '{isOnLine: true}');
    screen.powerOn.choose(2);
    screen.powerOn.confirm();
    vi.advanceTimersByTime(100);
    screen.inching.open();
    deliver('returnselflock', '{"param":["1","125"]}');
    screen.jiDianQiZiSuoUpdate();
    screen.setZhanKongBi(40);
    screen.setZhanKongBiSwich(true);
    screen.guJianShengJi();
    expect(takeCalls()).toEqual([
      `ServerProducerToClient 1 {"method":"operate","MAC":"${mac}","switch":"open"}`,
      `ServerProducerToClient 1 {"method":"operate","MAC":"${mac}","switch":"close"}`,
      `updatesdstatus 1 {method: "updatesdstatus", mac: "${mac}", state: 2}`,
      `setselflock 1 {"method":"get","MAC":"${mac}","param":""}`,
      `setselflock 1 {"method":"update","MAC":"${mac}","param":["1","125"]}`,
      `setpwmduty 1 {method: "setpwmduty",duty: 40, mac: "${mac}"}`,
      `setpwmswitch 1 {method: "setpwmswitch",switch: 1, mac: "${mac}"}`,
      uploadCommand.replace('upload', 'update'),
    ]);
  });

  test('a relay that comes online later is queried again until it has reported everything', () => {
    openDeviceScreen(RelaySwitch, device);
    const openingCalls = takeCalls();
    const countCallsAfterOnline = () => {
      vi.advanceTimersByTime(5000);
      deliver('returnisonline', '{"isOnLine":true}');
      return takeCalls().length;
    };
    deliver('returnnowstatus', '{"switch":"open"}');
    expect(countCallsAfterOnline()).toBe(openingCalls.length);
    deliver('returnsdstatus', '{"state":1}');
    expect(countCallsAfterOnline()).toBe(0);
  });

  test('an offline controller gets its commands in exactly this form', () => {
    const screen = openDeviceScreen(OfflineController, device);
    expect(takeCalls()).toEqual(statusListSetup);
    deliver('ClientProducerToServer', '{"param":[1,0,0,1,125,0,0,0]}');
    deliver('returnisonline', '{isOnLine: true}');
    screen.kaiGuan();
    screen.setZhanKongBi(40);
    screen.setZhanKongBiSwich(false);
    screen.setWeiXinNotice(true);
    screen.setZhiShiDeng(0);
    screen.powerOn.choose(1);
    screen.powerOn.confirm();
    vi.advanceTimersByTime(100);
    screen.inching.open();
    screen.jiDianQiZiSuoUpdate();
    screen.guJianShengJi();
    expect(takeCalls()).toEqual([
      `ServerProducerToClient 1 {"method":"operate","MAC":"${mac}","switch":"close"}`,
      `setpwmduty 1 {method: "setpwmduty",duty: 40, mac: "${mac}"}`,
      `setpwmswitch 1 {method: "setpwmswitch",switch: 0, mac: "${mac}"}`,
      'ServerProducerToClient 1 {"method":"wechat","param":1, "time":"1700000000.25"}',
      'ServerProducerToClient 1 {"method":"led",param: 0, "time":"1700000000.25"}',
      'ServerProducerToClient 1 {"method":"poweron","param":1, "time":1700000000.35}',
      `setselflock 1 {"method":"get","MAC":"${mac}","param":""}`,
      'ServerProducerToClient 1 {"method":"wself","time":"1700000000.35","param":["1","125"]}',
      uploadCommand,
    ]);
  });

  test('a power-on stick gets its commands in exactly this form, and switches the computer only after a confirmation', () => {
    const screen = openDeviceScreen(PcStick, device);
    expect(takeCalls()).toEqual(statusListSetup);
    screen.confirmAndSendAction('softoff', 'KAIJIBANG您确认要进行关机操作吗');
    answerAlert(alerts[0]!.buttons[0]!);
    expect(takeCalls()).toEqual([]);
    expect(screen.busy.state.kaiGuanZheZhao).toBe(false);
    screen.confirmAndSendAction('softoff', 'KAIJIBANG您确认要进行关机操作吗');
    answerAlert(alerts[0]!.buttons[1]!);
    screen.setBootOnPower(true);
    screen.setKeyLock(false);
    screen.setWeiXinNotice(true);
    screen.autoOff.open();
    deliver('ClientProducerToServer', '{"param":[1,0,0,0,"1",30]}');
    screen.jiDianQiZiSuoUpdate();
    screen.guJianShengJi();
    expect(takeCalls()).toEqual([
      'ServerProducerToClient 1 {"method":"softoff","param":""}',
      'ServerProducerToClient 1 {"method":"boot","param":"1"}',
      'ServerProducerToClient 1 {"method":"manual","param":"0"}',
      'ServerProducerToClient 1 {"method":"wechat","param":1, "time":1700000000.25}',
      'ServerProducerToClient 1 {"method":"find"}',
      'ServerProducerToClient 1 {"method":"wself","time":1700000000.25,"param":["1","30"]}',
      uploadCommand,
    ]);
  });
});

describe('reports', () => {
  const upgradeReports: [string, string, string][] = [
    ['returnupdate', '{"update":"2"}', ' Upgrade completed'],
    ['returnupdate', '{update:5}', 'upgrade fails, error code: 5'],
  ];
  const uploadReports: [string, string, string][] = [
    ['ClientProducerToServer', '{"method":"upload","param":2}', ' Upgrade completed'],
    ['ClientProducerToServer', '{"method":"upload","param":7}', 'upgrade fails, error code: 7'],
  ];

  test('the screen of a relay shows what the device reports', () => {
    const screen = openDeviceScreen(RelaySwitch, device);
    const { state, inching, powerOn } = screen;
    for (const [topicPrefix, text, expectedState] of [
      ['returnisonline', `{isOnLine:true,version:'V1.2.0'}`, { zaiXian: true, guJianVersion: 'V1.2.0' }],
      ['returnversion', '{"version":"V9"}', { guJianVersion: 'V1.2.0' }],
      ['returnisonline', '{"version":""}', { zaiXian: false, guJianVersion: 'V1.2.0' }],
      ['returnnowstatus', '{"switch":"open"}', { kaiGuan: true }],
      ['returnnowstatus', '', { kaiGuan: true }],
      ['returnnowstatus', '{"switch":1}', { kaiGuan: false }],
      ['returnpwmduty', '{"switch":1,"duty":40}', { zhanKongBiQiYong: true, duty: 40 }],
      ['returnpwmduty', '{"switch":"0","duty":"41"}', { zhanKongBiQiYong: false, duty: 41 }],
      ['returnpwmduty', '{"switch":2,"duty":9}', { zhanKongBiQiYong: false, duty: 41 }],
    ] as const) {
      screen.busy.showWithoutTimeout();
      deliver(topicPrefix, text);
      expect(state).toMatchObject(expectedState);
      expect(screen.busy.state.kaiGuanZheZhao).toBe(!text || !/nowstatus|pwmduty/.test(topicPrefix));
    }
    deliver('returnsdstatus', '{"state":2}');
    expect(powerOn.state.shangDianStatus).toBe(2);
    deliver('returnselflock', '{"param":[1,125]}');
    expect(inching.form.values).toMatchObject({
      jiDianQiZiSuoZhuangTai: true,
      baoChiShiJianFen: '2',
      baoChiShiJian: '5',
    });
    deliver('returnselflock', '{"param":["0","0"]}');
    expect(inching.form.values).toMatchObject({
      jiDianQiZiSuoZhuangTai: false,
      baoChiShiJianFen: '0',
      baoChiShiJian: '0',
    });
    for (const [topicPrefix, text, expectedToast] of upgradeReports) {
      deliver(topicPrefix, text);
      expect(takeToast()).toBe(expectedToast);
    }
  });

  test('the lamp of an offline controller that does not report it can be switched on and off again', () => {
    const screen = openDeviceScreen(OfflineController, device);
    const reportWithoutLamp = () => deliver('ClientProducerToServer', '{"param":[1,2,1,0,0]}');
    reportWithoutLamp();
    expect(screen.state.zhiShiDeng).toBe(false);
    for (const lamp of [0, 1] as const) {
      screen.setZhiShiDeng(lamp);
      reportWithoutLamp();
      vi.advanceTimersByTime(10_000);
      reportWithoutLamp();
      expect([screen.state.zhiShiDeng, takeToast()]).toEqual([lamp === 0, undefined]);
    }
  });

  test('the screen of an offline controller shows the status list, and ignores other messages', () => {
    const screen = openDeviceScreen(OfflineController, device);
    deliver('returnisonline', '{"isOnLine":true,"version":"V1"}');
    deliver('returnisonline', '{"isOnLine":true}');
    expect(screen.state).toMatchObject({ zaiXian: true, guJianVersion: 'V1' });
    screen.busy.showWithoutTimeout();
    deliver('ClientProducerToServer', '{"param":[1,2,1,2,125,0,0,0]}');
    expect(screen.state).toMatchObject({ kaiGuan: true, weixinNotice: true, zhiShiDeng: true });
    expect(screen.powerOn.state.shangDianStatus).toBe(2);
    expect(screen.inching.form.values).toMatchObject({ jiDianQiZiSuoZhuangTai: true, baoChiShiJianFen: '2' });
    expect(screen.busy.state.kaiGuanZheZhao).toBe(false);
    for (const ignoredReport of ['{"method":"x","param":[0]}', '{"param":"11"}', '{"MAC":1}'])
      deliver('ClientProducerToServer', ignoredReport);
    broker.deliver('ClientProducerToServerA4:C1:38:00:00:02', '{"param":[0,0,0,0,0,0,0,0]}');
    expect(screen.state.kaiGuan).toBe(true);
    deliver('ClientProducerToServer', '{"param":["1",2,"1",0,0,0,0,1]}');
    expect(screen.state).toMatchObject({ kaiGuan: false, weixinNotice: false, zhiShiDeng: false });
    for (const [topicPrefix, text, expectedToast] of [...upgradeReports, ...uploadReports]) {
      screen.guJianShengJi();
      expect(screen.upgrade.state.isShengJiVisable).toBe(true);
      deliver(topicPrefix, text);
      expect(screen.upgrade.state.isShengJiVisable).toBe(false);
      expect(takeToast()).toBe(expectedToast);
      // After an upgrade, the device restarts. Until then, it accepts no other upgrade.
      vi.advanceTimersByTime(30_000);
    }
  });

  test('the screen of a power-on stick shows the status list', () => {
    const screen = openDeviceScreen(PcStick, device);
    expect(screen.autoOff.form.values.jiDianQiZiSuoZhuangTai).toBeUndefined();
    deliver('ClientProducerToServer', '{"param":["2","1","1",1,1,"30"]}');
    expect(screen.state).toMatchObject({
      dangQianZhuangTai: 2,
      shangDianZiDongKaiJi: true,
      weixinNotice: false,
      jinZhiShouDongGuanJi: true,
    });
    expect(screen.autoOff.form.values).toMatchObject({ jiDianQiZiSuoZhuangTai: true, baoChiShiJianFen: '30' });
    for (const [topicPrefix, text, expectedToast] of [...upgradeReports, ...uploadReports]) {
      deliver(topicPrefix, text);
      expect(takeToast()).toBe(expectedToast);
    }
  });
});

describe('while the broker is disconnected', () => {
  test('a waiting command is sent once, before the queries, and a lost command is never sent', async () => {
    const screen = openDeviceScreen(RelaySwitch, device);
    deliver('returnnowstatus', '{"switch":"close"}');
    discardBrokerCalls();
    broker.isConnected = false;
    broker.isReachable = false;
    screen.kaiGuan();
    await flushPromises();
    broker.isReachable = true;
    emit('refSheBeiZaiXian');
    await flushPromises();
    expect(takeCalls().filter(call => call.includes('operate'))).toEqual([]);
    expect(screen.busy.state.kaiGuanZheZhao).toBe(false);

    broker.isConnected = false;
    screen.kaiGuan();
    await flushPromises();
    const callsAfterReconnect = takeCalls();
    expect(callsAfterReconnect[0]).toContain('"switch":"open"');
    expect(callsAfterReconnect.filter(call => call.includes('operate'))).toHaveLength(1);
    expect(callsAfterReconnect[1]).toContain('findisonline');
    const publishCount = vi.mocked(mqttClient.publish).mock.calls.length;
    deliver('returnselflock', '{"param":[1,5]}');
    expect(vi.mocked(mqttClient.publish).mock.calls).toHaveLength(publishCount);
  });

  test('a command is still sent if the screen closes while the client connects, but no queries follow', async () => {
    broker.isConnected = false;
    const screen = openDeviceScreen(OfflineController, device);
    deliver('ClientProducerToServer', '{"param":[1]}');
    broker.isConnected = false;
    screen.kaiGuan();
    screen.unmount();
    broker.isConnected = true;
    await flushPromises();
    expect(takeCalls()).toEqual([expect.stringContaining('"switch":"close"')]);
  });

  test.each([
    ['relay', RelaySwitch, 'returnselflock', '{"param":[1,30]}'],
    ['offline controller', OfflineController, 'ClientProducerToServer', '{"param":[0,0,0,1,30]}'],
  ])('%s: inching counts as saved only when the device reports it', async (_, Class, topicPrefix, text) => {
    const screen = openDeviceScreen<RelaySwitch | OfflineController, DeviceParams>(Class, device);
    const report = () => deliver(topicPrefix, text);
    const save = (seconds: number) => {
      screen.inching.setSeconds(String(seconds));
      screen.jiDianQiZiSuoUpdate();
    };
    report();
    save(30);
    report();
    expect(takeToast()).toBe('successfully');
    report();
    expect(takeToast()).toBeUndefined();

    save(50);
    report();
    expect(takeToast()).toBeUndefined();

    broker.isConnected = false;
    broker.isReachable = false;
    save(30);
    await flushPromises();
    report();
    expect(takeToast()).toBeUndefined();

    broker.isReachable = true;
    save(30);
    await flushPromises();
    report();
    expect(takeToast()).toBe('successfully');
  });
});

test('if a relay misses a new duty cycle, it is queried after ten seconds, and the screen shows the real one', () => {
  const screen = openDeviceScreen(RelaySwitch, device);
  deliver('returnpwmduty', '{"switch":1,"duty":40}');
  discardBrokerCalls();
  // The slider changes the state while the user drags it.
  screen.state.duty = 90;
  screen.setZhanKongBi(90);
  vi.advanceTimersByTime(10_000);
  expect(screen.busy.state.kaiGuanZheZhao).toBe(false);
  expect(takeCalls().at(-1)).toContain('readpwmduty');
  deliver('returnpwmduty', '{"switch":1,"duty":40}');
  expect(screen.state.duty).toBe(40);

  // The timeout of an answered command doesn't end the next one.
  screen.setZhanKongBi(50);
  deliver('returnpwmduty', '{"switch":1,"duty":50}');
  vi.advanceTimersByTime(9000);
  screen.setZhanKongBi(60);
  vi.advanceTimersByTime(9000);
  expect(screen.busy.state.kaiGuanZheZhao).toBe(true);
});

test('if a device misses the setting of a dialog or a switch, its screen is blocked for ten seconds at most', () => {
  const relay = openDeviceScreen(RelaySwitch, device);
  deliver('returnselflock', '{"param":[1,125]}');
  const stick = openDeviceScreen(PcStick, device);
  deliver('ClientProducerToServer', '{"param":[1,0,0,0,1,30]}');
  for (const [{ busy }, send] of [
    [relay, () => relay.jiDianQiZiSuoUpdate()],
    [stick, () => stick.jiDianQiZiSuoUpdate()],
    [stick, () => stick.setWeiXinNotice(true)],
  ] as const) {
    send();
    expect(busy.state.kaiGuanZheZhao).toBe(true);
    vi.advanceTimersByTime(10_000);
    expect(busy.state.kaiGuanZheZhao).toBe(false);
  }
});

test.each<[string, new (...params: never[]) => RelaySwitch | OfflineController, reports: [string, string][]]>([
  [
    'relay',
    RelaySwitch,
    [
      ['returnsdstatus', '{"state":2}'],
      ['returnselflock', '{"param":[0,5]}'],
      ['returnnowstatus', '{"switch":"open"}'],
    ],
  ],
  ['offline controller', OfflineController, [['ClientProducerToServer', '{"param":[1,2,1,0,5,0,0,0]}']]],
])(
  '%s: if the device misses a setting, unrelated reports do not hide the overlay, and a toast says so',
  (_, Class, reports) => {
    const screen = openDeviceScreen(Class as typeof RelaySwitch, device);
    deliver('returnisonline', '{"isOnLine":true}');
    const sendReports = () => reports.forEach(([topicPrefix, text]) => deliver(topicPrefix, text));
    sendReports();
    for (const save of [
      () => {
        screen.powerOn.choose(1);
        screen.powerOn.confirm();
      },
      () => {
        screen.inching.form.changeSettings({ jiDianQiZiSuoZhuangTai: true });
        screen.jiDianQiZiSuoUpdate();
      },
    ]) {
      save();
      vi.advanceTimersByTime(1000);
      sendReports();
      expect([screen.busy.state.kaiGuanZheZhao, takeToast()]).toEqual([true, undefined]);
      vi.advanceTimersByTime(10_000);
      expect([screen.busy.state.kaiGuanZheZhao, takeToast()]).toEqual([false, 'Operation timeout']);
    }
  },
);

test('hold times are limited while the user types, and an empty hold time is only saved if inching is off', () => {
  const screen = openDeviceScreen(RelaySwitch, device);
  const { inching } = screen;
  inching.setMinutes('75');
  inching.setSeconds('0');
  expect(inching.setting.seconds).toBe(59 * 60);
  inching.setMinutes('0');
  inching.setSeconds('0');
  expect(inching.setting.seconds).toBe(1);
  discardBrokerCalls();
  const save = (isOn: boolean, minutes: string, seconds: string) => {
    inching.form.changeSettings({ jiDianQiZiSuoZhuangTai: isOn });
    inching.setMinutes(minutes);
    inching.setSeconds(seconds);
    inching.state.isShowZiSuo = true;
    screen.jiDianQiZiSuoUpdate();
    return [takeCalls(), inching.state.isShowZiSuo, takeToast()];
  };
  const refusal = 'failed ,Hold time cannot be empty';
  for (const [minutes, seconds] of [
    ['', ''],
    ['.', '-'],
  ] as const)
    expect(save(true, minutes, seconds)).toEqual([[], true, refusal]);
  const command = (on: 0 | 1, totalSeconds: number) =>
    `setselflock 1 {"method":"update","MAC":"${mac}","param":["${on}","${totalSeconds}"]}`;
  expect(save(true, '', '5')).toEqual([[command(1, 5)], false, undefined]);
  expect(save(true, '2', '')).toEqual([[command(1, 120)], false, undefined]);

  // While inching is off, the dialog hides the hold time. Without a reported one, the relay's setting isn't known yet.
  expect(save(false, '', '')).toEqual([[], false, refusal]);
  for (const reportedSeconds of [0, 125]) {
    deliver('returnselflock', `{"param":[1,${reportedSeconds}]}`);
    expect(save(false, '', '')).toEqual([[command(0, reportedSeconds)], false, undefined]);
  }

  const stick = openDeviceScreen(PcStick, device);
  stick.autoOff.setMinutes('0');
  expect(stick.autoOff.form.values.baoChiShiJianFen).toBe('1');
  stick.autoOff.setMinutes('12345');
  expect(stick.autoOff.form.values.baoChiShiJianFen).toBe('9999');
});

test('an offline relay refuses a new power-on state, and no upgrade starts without a firmware URL', () => {
  const screen = openDeviceScreen(RelaySwitch, { ...device, guJianDownLoadUrl: undefined });
  discardBrokerCalls();
  screen.powerOn.choose(1);
  expect(takeToast()).toBe('Device not available online');
  expect(screen.powerOn.state.xiuGaiShangDianVisable).toBe(false);
  screen.guJianShengJi();
  expect(takeToast()).toBe('upgrade fails, error code: --');
  expect(takeCalls()).toEqual([]);
});

test.each([RelaySwitch, OfflineController, PcStick])('a reported version that is not a text is ignored (%#)', Class => {
  const { state } = openDeviceScreen<RelaySwitch | OfflineController | PcStick, DeviceParams>(Class, device);
  deliver('returnisonline', '{"isOnLine":true,"version":{}}');
  deliver('returnversion', '{"version":[{}]}');
  expect(state).toMatchObject({ zaiXian: true, guJianVersion: '' });
});
