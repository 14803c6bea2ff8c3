import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { ChangeAccount } from './accounts/ownAccount/ChangeAccount';
import { CancelAccount } from './accounts/ownAccount/CancelAccount';
import { Feedback } from './accounts/profile/Feedback';
import { Profile } from './accounts/profile/Profile';
import { Login } from './accounts/signIn/Login';
import { PasswordRecovery, Registration } from './accounts/signIn/Wizard';
import { SubAccountEditor } from './accounts/subAccounts/SubAccountEditor';
import { SubAccounts } from './accounts/subAccounts/SubAccounts';
import { WechatSetup } from './accounts/wechat/WechatSetup';
import { NoticeItems } from './devices/alarms/NoticeItems';
import { Receivers } from './devices/alarms/Receivers';
import { Interaction } from './devices/clock/chat/Interaction';
import { creditKinds, Purchase } from './devices/credits/Purchase';
import { DeviceBinding } from './devices/kit/binding/DeviceBinding';
import { Notices } from './devices/kit/settings/Notices';
import { noticeChannels } from './devices/kit/settings/noticeChannels';
import { MoveDeviceDialog } from './devices/list/MoveDeviceDialog';
import { AddCategory } from './devices/management/categories/AddCategory';
import { CategoryList } from './devices/management/categories/CategoryList';
import { EditCategory } from './devices/management/categories/EditCategory';
import { AddShare } from './devices/management/sharing/AddShare';
import { ShareList } from './devices/management/sharing/ShareList';
import { ManageDevices } from './devices/management/sorting/ManageDevices';
import { DelayEditor } from './devices/schedules/records/DelayEditor';
import { LoopEditor } from './devices/schedules/records/LoopEditor';
import { parseDingShiRecord } from './devices/schedules/records/record';
import { recordKinds, RecordList } from './devices/schedules/records/RecordList';
import { TimerEditor } from './devices/schedules/records/TimerEditor';
import { type ScreenNavigation, Screen } from './navigation/Screen';
import { wechat } from './platform/partners/wechat';
import { alerts } from './shell/alerts';
import { globals } from './shell/globals';
import { setLanguage, t, type TextKey } from './shell/i18n';
import { createRowTester } from './testing/createRowTester';
import { mockBackEnd, mockBroker, mockNavigation, takeToast, clearToasts } from './testing/mocks';
import { advanceTime } from './testing/time';

class AnyScreen extends Screen {}
const noOperation = () => undefined;
const category = { businessId: 'c1', name: 'Home' };
const device = { businessId: 'd1', nickName: 'Lamp', macAddress: 'A4', productBusinessId: 'p', controllerURL: '' };
const ids = { sheBeiBusinessId: 'd1', productBusinessId: 'p' };
const subAccount = { businessId: 's1', userName: 'Ann', phone: '+86-ann', password: 'x' };
const subAccountList = { '/api/user/queryChildUserDeviceClassify': { result: [subAccount] } };
const commandParams = { deviceBusinessId: 'd1', zhiXingCommandBusinessid: 'c1' };
const timer = parseDingShiRecord({ businessId: 't1', type: '1', state: '0' })!;
const selectedDevices = new Map([['d1', 'Lamp']]);

interface Change {
  path: string;
  /** Opens the screen and makes the change. */
  start: () => unknown;
  /** What the app says without a valid response, if the request has a message of its own. */
  unansweredText?: TextKey | RegExp;
  /** Responses to other requests. */
  answers?: object;
}
/** The params of the screen, and what the user does there. */
const on =
  <S extends Screen, Params extends object, Variant extends unknown[]>(
    Class: new (navigation: ScreenNavigation<Params>, ...variant: Variant) => S,
    params: object,
    act: (screen: S) => unknown,
    ...variant: Variant
  ) =>
  () => {
    const screen = new Class(mockNavigation<Params>(params), ...variant);
    screen.mount();
    onTestFinished(() => screen.unmount());
    return act(screen);
  };

const fillPassword = { step: 3, phonePad: '13800138000', msgCode: '1', password: 'x', querenPassword: 'x' };

const changes: Record<string, Change> = {
  'sign in': {
    path: '/api/user/login',
    start: on(Login, {}, screen => {
      screen.state.confirm = true;
      screen.login();
    }),
    unansweredText: '网络错误',
  },
  'request a verification code': {
    path: '/api/code/sendMsgCode',
    start: on(Registration, {}, screen => screen.resendCode()),
  },
  register: {
    path: '/api/user/register',
    start: on(Registration, {}, screen => Object.assign(screen.state, fillPassword) && screen.submit()),
  },
  'replace a forgotten password': {
    path: '/api/user/getBackPassword',
    start: on(PasswordRecovery, {}, screen => Object.assign(screen.state, fillPassword) && screen.submit()),
  },
  'change the password': { path: '/api/user/updatePassword', start: on(Profile, {}, screen => screen.xiugaimima()) },
  'change the phone number': {
    path: '/api/user/changeAccount',
    start: on(ChangeAccount, {}, screen => {
      Object.assign(screen.state, { oldMsgCode: '1', newMsgCode: '2', newAccount: '13900139000' });
      return screen.submit();
    }),
  },
  'cancel the account': { path: '/api/user/cancelUser', start: on(CancelAccount, {}, screen => screen.reqShanChu()) },
  'bind WeChat': {
    path: '/api/user/updateUserOpenId',
    start: on(WechatSetup, {}, screen => screen.handleBind()),
    answers: {
      '/wechat-api/sns/oauth2/access_token': {},
      '/wechat-api/sns/oauth2/refresh_token': {},
      '/wechat-api/sns/userinfo': { openid: 'x' },
    },
  },
  'send feedback': {
    path: '/api/user/createLiuYan',
    start: on(Feedback, {}, screen => {
      Object.assign(screen.state, { lianXiFangShi: 'x', yiJian: 'x' });
      return screen.commit();
    }),
  },
  'create a sub-account': { path: '/api/user/createChildUser', start: on(SubAccountEditor, {}, s => s.submit()) },
  'edit a sub-account': {
    path: '/api/user/updateChildUser',
    start: on(SubAccountEditor, { ziZhangHao: subAccount }, screen => screen.submit()),
    answers: subAccountList,
  },
  'let a sub-account use a category': {
    path: '/api/user/createChildUserDeviceClassify',
    start: on(SubAccountEditor, { ziZhangHao: subAccount }, screen => screen.shouQuan('c1', 0)),
  },
  'delete a sub-account': { path: '/api/user/deleteChildUser', start: on(SubAccounts, {}, s => s.deleteChildUser()) },

  'add a category': {
    path: '/api/userDevice/createUserDeviceClassify',
    start: on(AddCategory, {}, screen => {
      screen.state.xinJianSheBeiMingCheng = 'Den';
      return screen.tianJiaXinFenLei();
    }),
    unansweredText: /^ERR00019 (Network error|网络错误)$/,
  },
  'rename a category': {
    path: '/api/userDevice/updateUserDeviceClassify',
    start: on(EditCategory, { fenLeiData: category }, screen => screen.xiuGaiFenLei()),
  },
  'delete a category': {
    path: '/api/userDevice/deleteUserDeviceClassify',
    start: on(EditCategory, { fenLeiData: category }, screen => screen.shanChuFenLei()),
  },
  'sort categories': {
    path: '/api/userDevice/batchUpdateSort',
    start: on(CategoryList, {}, screen => screen.batchUpdateSort([category])),
  },
  'delete a device of a category': {
    path: '/api/userDevice/deleteUserDevice',
    start: on(EditCategory, { fenLeiData: category }, screen => screen.shanChuSheBei()),
  },
  'move a device': {
    path: '/api/userDevice/updateUserDeviceClassifyId',
    start: on(AnyScreen, {}, screen =>
      new MoveDeviceDialog(screen, {
        onCategoriesLoaded: noOperation,
        onDeviceMoved: noOperation,
        onCategoryCreated: noOperation,
      }).selectFenLei(category),
    ),
    unansweredText: /^ERR00020 (Network error|网络错误)$/,
  },
  'move several devices': {
    path: '/api/userDevice/updateUserDeviceClassifyIdBatch',
    start: on(ManageDevices, {}, ({ selection }) => selection.yiDongSheBei(selectedDevices, category)),
  },
  'delete several devices': {
    path: '/api/userDevice/deleteUserDeviceBatch',
    start: on(ManageDevices, {}, ({ selection }) => selection.shanChuSheBei(selectedDevices)),
  },
  'rename a device': {
    path: '/api/userDevice/updateUserDeviceName',
    start: on(AnyScreen, {}, screen => new DeviceBinding(screen, device).xiuGaiNickName()),
  },
  'delete a device': {
    path: '/api/userDevice/deleteUserDevice',
    start: on(AnyScreen, {}, screen => new DeviceBinding(screen, device).shanChuSheBei()),
  },
  'share a device': {
    path: '/api/userDevice/createDeviceShare',
    start: on(AddShare, {}, screen => {
      screen.state.phonePad = '13800138001';
      return screen.xinZengFenXiangRen();
    }),
  },
  'end a share': { path: '/api/userDevice/deleteDeviceShare', start: on(ShareList, {}, s => s.quXiaoFenXiang('u1')) },

  'turn on notices by e-mail': {
    path: '/api/userDevice/updateNoticSwitch',
    start: on(AnyScreen, { zaiXian: true, ...ids }, screen => {
      const rows = new Notices(screen).createRows(true, noOperation);
      createRowTester({ rows }).tap(noticeChannels.email.flag);
    }),
    unansweredText: /^ERR00077 (Network error|网络错误)$/,
  },
  'add a receiver of notices': {
    path: '/api/userDevice/addProperty',
    start: on(Receivers, { ...ids, type: '3' }, screen => {
      screen.state.tianJiaProperty = 'a@b.cd';
      screen.addReceiver();
    }),
  },
  'delete a receiver of notices': {
    path: '/api/userDevice/delProperty',
    start: on(Receivers, { ...ids, type: '3' }, screen => {
      screen.state.receiverToDelete = { businessId: 'r', propertiesValue: 'x' };
      screen.deleteReceiver();
    }),
  },
  'check an alarm': {
    path: '/api/userDevice/addProperty',
    start: on(NoticeItems, ids, screen => screen.toggleCheckbox(noticeChannels.sms, { key: '1N' })),
  },
  'buy credits': {
    path: '/api/wxPay/unifiedOrder',
    start: on(
      Purchase,
      ids,
      screen => {
        screen.state.services = [];
        return screen.submit();
      },
      creditKinds.logs,
    ),
  },
  'save a timer': {
    path: '/api/device/createDingShi',
    start: on(TimerEditor, commandParams, screen => screen.saveDingShi()),
  },
  'save a delay': {
    path: '/api/device/createDingShi',
    start: on(DelayEditor, commandParams, screen => screen.saveDingShi()),
  },
  'save a loop': {
    path: '/api/device/createDingShi',
    start: on(LoopEditor, { deviceBusinessId: 'd1' }, screen => {
      Object.assign(screen.state, { kaiShiZhiXingCommandid: 'c1', zhouQi: { hours: 0, minutes: 5 } });
      return screen.saveXunHuan();
    }),
    answers: { '/api/device/getAllDingShi': { result: [] } },
  },
  'switch a timer off': {
    path: '/api/device/updateDingShiState',
    start: on(RecordList, { businessId: 'd1' }, screen => screen.updateState(timer), recordKinds.timer),
  },
  'delete a timer': {
    path: '/api/device/deleteDingShi',
    start: on(
      RecordList,
      { businessId: 'd1' },
      screen => {
        screen.state.recordToDelete = timer;
        return screen.deleteDingShi();
      },
      recordKinds.timer,
    ),
  },

  'pair two clocks': {
    path: '/api/deviceRelevance/applyDeviceRelevance',
    start: on(Interaction, { shebeiValue: device }, screen => {
      screen.state.phonePad = '13800138001';
      return screen.apply();
    }),
  },
};

const reason = 'Not today';
const notJson = () => new Response('<html>Bad gateway</html>', { status: 502 });

beforeEach(() => {
  vi.useFakeTimers();
  mockBroker();
  globals.curUserPhone = '+86-13800138000';
  vi.spyOn(wechat, 'registerApp').mockResolvedValue(null);
  vi.spyOn(wechat, 'isWXAppInstalled').mockResolvedValue(true);
  vi.spyOn(wechat, 'authorise').mockResolvedValue('code');
});

test.each(Object.entries(changes))(
  'says in both languages why this has failed: %s',
  async (_, { path, start, unansweredText = '未收到答复', answers }) => {
    for (const language of ['en', 'zh'] as const) {
      setLanguage(language);
      const textWithoutAnswer = unansweredText instanceof RegExp ? unansweredText : t(unansweredText);
      for (const [answer, expectedText] of [
        [() => ({ success: false, errorMsg: [reason], msg: reason }), reason],
        [() => ({ success: false }), t('SC1000351')],
        [() => undefined, textWithoutAnswer],
        [notJson, textWithoutAnswer],
      ] as const) {
        alerts.clear();
        clearToasts();
        mockBackEnd({ ...answers, [path]: answer });
        void start();
        await advanceTime(100);
        const messages = [...alerts.map(({ message }) => message), takeToast() ?? []].flat();
        expect(messages).toHaveLength(1);
        expect(messages[0]).toMatch(expectedText);
      }
    }
  },
);
