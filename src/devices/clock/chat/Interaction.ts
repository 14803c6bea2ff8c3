/** Pairs this account's clock with another's. The back end holds the relation; a request is answered on the clock itself. */
import { bareAccount, joinAccount } from '../../../accounts/account';
import { Screen, watched } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { I18n, t } from '../../../shell/i18n';
import { maybeText, recordsOf } from '../../../shell/backEnd/records';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { deviceOf } from '../../kit/binding/deviceOf';
import type { DeviceParams } from '../../record';
import { Chat } from './Chat';

const relevance = (name: string, ...more: string[]): Endpoint => ({
  path: `/api/deviceRelevance/${name}`,
  query: ['userDeviceMac', ...more],
  signInAgain: 'never',
});
const calls = {
  query: relevance('getReleUserPhoneList'),
  apply: relevance('applyDeviceRelevance', 'productTypeId', 'releUserPhone'),
  cancel: relevance('cancelDeviceRelevance'),
};

interface RelevanceRecord {
  releStatus?: string;
  /** "1": the other account has applied. */
  releType?: string;
  /** The other account and its clock. */
  userPhone?: string;
  userDeviceMac?: string;
  businessId?: string;
}

const relationOf = (result: unknown) =>
  recordsOf<RelevanceRecord>([result], {
    releStatus: maybeText,
    releType: maybeText,
    userPhone: maybeText,
    userDeviceMac: maybeText,
    businessId: maybeText,
  })[0];

export type Step = 'unknown' | 'apply' | 'wait' | 'accept' | 'chat' | 'reject';

/** By `releStatus`: pending, accepted, refused. */
const steps = new Map<string | undefined, { applied: Step; asked: Step }>([
  ['0', { applied: 'wait', asked: 'accept' }],
  ['1', { applied: 'chat', asked: 'chat' }],
  ['2', { applied: 'reject', asked: 'apply' }],
]);

export class Interaction extends Screen<DeviceParams> {
  private readonly device = deviceOf(this);
  private readonly userDeviceMac = this.device.macAddress;
  readonly state = watched({
    step: 'unknown' as Step,
    /** The relation has not come yet. */
    isLost: false,
    linkData: {} as RelevanceRecord,
    textQuHaoInputValue: '+86',
    textQuHaoInputName: I18n.locale === 'en' ? 'China' : '中国',
    modalShow: false,
    phonePad: '',
  });
  readonly chat = new Chat(this, this.userDeviceMac, () => this.state.linkData.userDeviceMac);
  readonly busy = this.chat.line.busy;

  protected override open() {
    this.busy.hold();
    void this.queryDevice();
    this.chat.line.open();
  }

  protected override close() {
    this.chat.leaveQuick();
  }

  async queryDevice() {
    this.state.isLost = false;
    const answer = await this.askToRead(calls.query, { userDeviceMac: this.userDeviceMac }, () => {
      this.state.isLost = true;
      this.busy.answered();
    });
    this.state.isLost = false;
    this.busy.answered();
    if (!answer.success) return this.refused(calls.query, answer);
    const record = relationOf(answer.result);
    if (!record) return void (this.state.step = 'apply');
    this.state.linkData = record;
    this.state.step = steps.get(record.releStatus)?.[record.releType === '1' ? 'asked' : 'applied'] ?? this.state.step;
    this.chat.history.loadMessage(record.businessId);
  }

  apply() {
    const { textQuHaoInputValue: dialCode, phonePad } = this.state;
    const account = bareAccount(phonePad);
    if (!account) return this.toast(t('SC100034'));
    const releUserPhone = joinAccount({ dialCode, account });
    const values = { userDeviceMac: this.userDeviceMac, productTypeId: this.device.productBusinessId, releUserPhone };
    return this.order(async () => {
      if (!(await this.call(calls.apply, values))) return;
      this.toast(t('WEATHER申请成功'));
      void this.queryDevice();
      Object.assign(this.state, { step: 'wait', linkData: { userPhone: releUserPhone } });
    });
  }

  cancel() {
    alert(t('WEATHER警告'), t('WEATHER确定解除'), [
      { text: t('SC10009') },
      { text: t('SC10008'), danger: true, onPress: () => void this.dissolve() },
    ]);
  }

  private async dissolve() {
    if (!(await this.call(calls.cancel, { userDeviceMac: this.userDeviceMac }))) return;
    this.toast(t('WEATHER解除成功'));
    this.chat.leaveQuick();
    this.state.step = 'apply';
    this.chat.relieve();
  }
}
