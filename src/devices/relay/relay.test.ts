import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import type { ScreenNavigation } from '../../navigation/Screen';
import { alerts, answerAlert } from '../../shell/alerts';
import { emit } from '../../shell/events';
import { setLanguage } from '../../shell/i18n';
import { mqttClient } from '../../shell/links/mqtt';
import { takeBrokerCalls, mockBackEnd, mockBroker, mockNavigation, takeToast } from '../../testing/mocks';
import { toasts } from '../../widgets/overlay/overlays';
import type { DeviceParams } from '../record';
import { OfflineController } from './OfflineController';
import { PcStick } from './PcStick';
import { RelaySwitch } from './RelaySwitch';

const mac = 'A4:C1:38:00:00:01';
const device = {
  businessId: 'b1',
  macAddress: mac,
  nickName: 'Lamp',
  controllerURL: '',
  productClassifyBusinessId: '',
  productBusinessId: '',
  guJianBanBen: 'V1.3.5',
  guJianDownLoadUrl: 'http://x/"1".bin',
};

let broker: ReturnType<typeof mockBroker>;
const opened: { unmount(): void }[] = [];
beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_250 });
  setLanguage('en');
  toasts.middle = undefined;
  broker = mockBroker();
  mockBackEnd();
});

afterEach(() => opened.splice(0).forEach(screen => screen.unmount()));

function open<S extends RelaySwitch | OfflineController | PcStick>(
  Class: new (navigation: ScreenNavigation<DeviceParams>) => S,
  record = {},
) {
  const navigation = mockNavigation<DeviceParams>({ shebeiValue: { ...device, ...record }, fname: '', title: 'Lamp' });
  const screen = new Class(navigation);
  screen.mount();
  opened.push(screen);
  return screen;
}

const steps = () => takeBrokerCalls(mac);
const say = (verb: string, text: string) => broker.deliver(verb + mac, text);

const statusList = [
  `findisonline 1 {method: "isOnline", mac: "${mac}", commandContent: ""}`,
  '+returnisonline 0',
  'ServerProducerToClient 0 {"method": "find", "time": 1700000000.25}',
  '+ClientProducerToServer 0',
  '+returnversion 1',
  '+returnupdate 1',
  '+returnpwmduty 1',
  `readpwmduty 1 {method: "readpwmduty", mac: "${mac}", commandContent: ""}`,
];
const upload = `ServerProducerToClient 1 {"method":"upload","MAC":"${mac}","codeurl":"http://x/\\"1\\".bin"}`;

describe('texts out, to the byte', () => {
  test('relay', () => {
    const screen = open(RelaySwitch);
    expect(steps()).toEqual([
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
    expect(steps()).toEqual([]);
    say('returnnowstatus', '{"switch":"close"}');
    screen.kaiGuan();
    // It was under way before the tap.
    say('returnnowstatus', '{"switch":"close"}');
    screen.kaiGuan();
    say('returnisonline', '{isOnLine: true}');
    screen.powerOn.choose(2);
    screen.powerOn.confirm();
    vi.advanceTimersByTime(100);
    screen.inching.open();
    say('returnselflock', '{"param":["1","125"]}');
    screen.jiDianQiZiSuoUpdate();
    screen.setZhanKongBi(40);
    screen.setZhanKongBiSwich(true);
    screen.guJianShengJi();
    expect(steps()).toEqual([
      `ServerProducerToClient 1 {"method":"operate","MAC":"${mac}","switch":"open"}`,
      `ServerProducerToClient 1 {"method":"operate","MAC":"${mac}","switch":"close"}`,
      `updatesdstatus 1 {method: "updatesdstatus", mac: "${mac}", state: 2}`,
      `setselflock 1 {"method":"get","MAC":"${mac}","param":""}`,
      `setselflock 1 {"method":"update","MAC":"${mac}","param":["1","125"]}`,
      `setpwmduty 1 {method: "setpwmduty",duty: 40, mac: "${mac}"}`,
      `setpwmswitch 1 {method: "setpwmswitch",switch: 1, mac: "${mac}"}`,
      upload.replace('upload', 'update'),
    ]);
  });

  test('a relay that comes online after the opening is asked again until it has told all', () => {
    open(RelaySwitch);
    const opening = steps();
    const online = () => {
      vi.advanceTimersByTime(5000);
      say('returnisonline', '{"isOnLine":true}');
      return steps().length;
    };
    say('returnnowstatus', '{"switch":"open"}');
    expect(online()).toBe(opening.length);
    say('returnsdstatus', '{"state":1}');
    expect(online()).toBe(0);
  });

  test('offline controller', () => {
    const screen = open(OfflineController);
    expect(steps()).toEqual(statusList);
    say('ClientProducerToServer', '{"param":[1,0,0,1,125,0,0,0]}');
    say('returnisonline', '{isOnLine: true}');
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
    expect(steps()).toEqual([
      `ServerProducerToClient 1 {"method":"operate","MAC":"${mac}","switch":"close"}`,
      `setpwmduty 1 {method: "setpwmduty",duty: 40, mac: "${mac}"}`,
      `setpwmswitch 1 {method: "setpwmswitch",switch: 0, mac: "${mac}"}`,
      'ServerProducerToClient 1 {"method":"wechat","param":1, "time":"1700000000.25"}',
      'ServerProducerToClient 1 {"method":"led",param: 0, "time":"1700000000.25"}',
      'ServerProducerToClient 1 {"method":"poweron","param":1, "time":1700000000.35}',
      `setselflock 1 {"method":"get","MAC":"${mac}","param":""}`,
      'ServerProducerToClient 1 {"method":"wself","time":"1700000000.35","param":["1","125"]}',
      upload,
    ]);
  });

  test('power-on stick', () => {
    const screen = open(PcStick);
    expect(steps()).toEqual(statusList);
    screen.operate('softoff', 'KAIJIBANG您确认要进行关机操作吗');
    answerAlert(alerts[0]!.buttons[0]!);
    expect(steps()).toEqual([]);
    expect(screen.busy.state.kaiGuanZheZhao).toBe(false);
    screen.operate('softoff', 'KAIJIBANG您确认要进行关机操作吗');
    answerAlert(alerts[0]!.buttons[1]!);
    screen.setBoot(true);
    screen.setKeyLock(false);
    screen.setWeiXinNotice(true);
    screen.autoOff.open();
    say('ClientProducerToServer', '{"param":[1,0,0,0,"1",30]}');
    screen.jiDianQiZiSuoUpdate();
    screen.guJianShengJi();
    expect(steps()).toEqual([
      'ServerProducerToClient 1 {"method":"softoff","param":""}',
      'ServerProducerToClient 1 {"method":"boot","param":"1"}',
      'ServerProducerToClient 1 {"method":"manual","param":"0"}',
      'ServerProducerToClient 1 {"method":"wechat","param":1, "time":1700000000.25}',
      'ServerProducerToClient 1 {"method":"find"}',
      'ServerProducerToClient 1 {"method":"wself","time":1700000000.25,"param":["1","30"]}',
      upload,
    ]);
  });
});

describe('reports in, whoever caused them', () => {
  const upgraded: [string, string, string][] = [
    ['returnupdate', '{"update":"2"}', ' Upgrade completed'],
    ['returnupdate', '{update:5}', 'upgrade fails, error code: 5'],
  ];
  const uploaded: [string, string, string][] = [
    ['ClientProducerToServer', '{"method":"upload","param":2}', ' Upgrade completed'],
    ['ClientProducerToServer', '{"method":"upload","param":7}', 'upgrade fails, error code: 7'],
  ];

  test('relay', () => {
    const screen = open(RelaySwitch);
    const { state, inching, powerOn } = screen;
    for (const [verb, text, change] of [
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
      say(verb, text);
      expect(state).toMatchObject(change);
      expect(screen.busy.state.kaiGuanZheZhao).toBe(!text || !/nowstatus|pwmduty/.test(verb));
    }
    say('returnsdstatus', '{"state":2}');
    expect(powerOn.state.shangDianStatus).toBe(2);
    say('returnselflock', '{"param":[1,125]}');
    expect(inching.form.values).toMatchObject({
      jiDianQiZiSuoZhuangTai: true,
      baoChiShiJianFen: '2',
      baoChiShiJian: '5',
    });
    say('returnselflock', '{"param":["0","0"]}');
    expect(inching.form.values).toMatchObject({
      jiDianQiZiSuoZhuangTai: false,
      baoChiShiJianFen: '0',
      baoChiShiJian: '0',
    });
    for (const [verb, text, told] of upgraded) {
      say(verb, text);
      expect(takeToast()).toBe(told);
    }
  });

  test('offline controller', () => {
    const screen = open(OfflineController);
    say('returnisonline', '{"isOnLine":true,"version":"V1"}');
    say('returnisonline', '{"isOnLine":true}');
    expect(screen.state).toMatchObject({ zaiXian: true, guJianVersion: '' });
    screen.busy.showWithoutTimeout();
    say('ClientProducerToServer', '{"param":[1,2,1,2,125,0,0,0]}');
    expect(screen.state).toMatchObject({ kaiGuan: true, weixinNotice: true, zhiShiDeng: true });
    expect(screen.powerOn.state.shangDianStatus).toBe(2);
    expect(screen.inching.form.values).toMatchObject({ jiDianQiZiSuoZhuangTai: true, baoChiShiJianFen: '2' });
    expect(screen.busy.state.kaiGuanZheZhao).toBe(false);
    for (const other of ['{"method":"x","param":[0]}', '{"param":"11"}', '{"MAC":1}'])
      say('ClientProducerToServer', other);
    broker.deliver('ClientProducerToServerA4:C1:38:00:00:02', '{"param":[0,0,0,0,0,0,0,0]}');
    expect(screen.state.kaiGuan).toBe(true);
    say('ClientProducerToServer', '{"param":["1",2,"1",0,0]}');
    expect(screen.state).toMatchObject({ kaiGuan: false, weixinNotice: false, zhiShiDeng: undefined });
    for (const [verb, text, told] of [...upgraded, ...uploaded]) {
      screen.guJianShengJi();
      expect(screen.upgrade.state.isShengJiVisable).toBe(true);
      say(verb, text);
      expect(screen.upgrade.state.isShengJiVisable).toBe(false);
      expect(takeToast()).toBe(told);
      // Until it has restarted it takes no other.
      vi.advanceTimersByTime(30_000);
    }
  });

  test('power-on stick', () => {
    const screen = open(PcStick);
    expect(screen.autoOff.form.values.jiDianQiZiSuoZhuangTai).toBeUndefined();
    say('ClientProducerToServer', '{"param":["2","1","1",1,1,"30"]}');
    expect(screen.state).toMatchObject({
      dangQianZhuangTai: 2,
      shangDianZiDongKaiJi: true,
      weixinNotice: false,
      jinZhiShouDongGuanJi: true,
    });
    expect(screen.autoOff.form.values).toMatchObject({ jiDianQiZiSuoZhuangTai: true, baoChiShiJianFen: '30' });
    for (const [verb, text, told] of [...upgraded, ...uploaded]) {
      say(verb, text);
      expect(takeToast()).toBe(told);
    }
  });
});

describe('the broker goes away', () => {
  const settle = () => vi.advanceTimersByTimeAsync(0);

  test('a command goes out once, before the set-up, or never', async () => {
    const screen = open(RelaySwitch);
    say('returnnowstatus', '{"switch":"close"}');
    steps();
    broker.isUp = false;
    broker.isReachable = false;
    screen.kaiGuan();
    await settle();
    broker.isReachable = true;
    emit('refSheBeiZaiXian');
    await settle();
    expect(steps().filter(step => step.includes('operate'))).toEqual([]);
    expect(screen.busy.state.kaiGuanZheZhao).toBe(false);

    broker.isUp = false;
    screen.kaiGuan();
    await settle();
    const after = steps();
    expect(after[0]).toContain('"switch":"open"');
    expect(after.filter(step => step.includes('operate'))).toHaveLength(1);
    expect(after[1]).toContain('findisonline');
    const before = vi.mocked(mqttClient.publish).mock.calls.length;
    say('returnselflock', '{"param":[1,5]}');
    expect(vi.mocked(mqttClient.publish).mock.calls).toHaveLength(before);
  });

  test('a screen that closes while the client connects has been tapped all the same, and asks nothing more', async () => {
    broker.isUp = false;
    const screen = open(OfflineController);
    say('ClientProducerToServer', '{"param":[1]}');
    broker.isUp = false;
    screen.kaiGuan();
    screen.unmount();
    broker.isUp = true;
    await settle();
    expect(steps()).toEqual([expect.stringContaining('"switch":"close"')]);
  });

  test.each([
    ['relay', RelaySwitch, 'returnselflock', '{"param":[1,30]}'],
    ['offline controller', OfflineController, 'ClientProducerToServer', '{"param":[0,0,0,1,30]}'],
  ])('%s: a save that was missed or lost is not called a success', async (_, Class, verb, text) => {
    const screen = open<RelaySwitch | OfflineController>(Class);
    const report = () => say(verb, text);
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

    broker.isUp = false;
    broker.isReachable = false;
    save(30);
    await settle();
    report();
    expect(takeToast()).toBeUndefined();

    broker.isReachable = true;
    save(30);
    await settle();
    report();
    expect(takeToast()).toBe('successfully');
  });
});

test('hold times: what is refused, and what the fields make of typing', () => {
  const screen = open(RelaySwitch);
  const { inching } = screen;
  inching.setMinutes('75');
  inching.setSeconds('0');
  expect(inching.setting.seconds).toBe(59 * 60);
  inching.setMinutes('');
  inching.setSeconds('0');
  expect(inching.setting.seconds).toBe(1);
  inching.setSeconds('');
  steps();
  inching.state.isShowZiSuo = true;
  screen.jiDianQiZiSuoUpdate();
  expect(steps()).toEqual([]);
  expect(inching.state.isShowZiSuo).toBe(false);
  expect(takeToast()).toBe('failed ,Hold time cannot be empty');

  const stick = open(PcStick);
  stick.autoOff.setMinutes('0');
  expect(stick.autoOff.form.values.baoChiShiJianFen).toBe('1');
  stick.autoOff.setMinutes('12345');
  expect(stick.autoOff.form.values.baoChiShiJianFen).toBe('9999');
});

test('an offline relay refuses the choice for power-up; a device without new firmware to load refuses the upgrade', () => {
  const screen = open(RelaySwitch, { guJianDownLoadUrl: undefined });
  steps();
  screen.powerOn.choose(1);
  expect(takeToast()).toBe('Device not available online');
  expect(screen.powerOn.state.xiuGaiShangDianVisable).toBe(false);
  screen.guJianShengJi();
  expect(takeToast()).toBe('upgrade fails, error code: --');
  expect(steps()).toEqual([]);
});

test.each([RelaySwitch, OfflineController, PcStick])('a version that is no text counts as none (%#)', Class => {
  const { state } = open<RelaySwitch | OfflineController | PcStick>(Class);
  say('returnisonline', '{"isOnLine":true,"version":{}}');
  say('returnversion', '{"version":[{}]}');
  expect(state).toMatchObject({ zaiXian: true, guJianVersion: '' });
});
