/** Pairs this account's clock with another's. The back end holds the relation; a request is answered on the clock itself. */
import { withoutSpaces, joinAccount } from '../../../accounts/account';
import { Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { I18n, t } from '../../../shell/i18n';
import { asOptionalText, parseRecords } from '../../../shell/backEnd/records';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { deviceOf } from '../../kit/binding/deviceOf';
import type { DeviceParams } from '../../record';
import { Chat } from './Chat';

const relevanceEndpoint = (name: string, ...extraFields: string[]): Endpoint => ({
  path: `/api/deviceRelevance/${name}`,
  query: ['userDeviceMac', ...extraFields],
  signInExpiryField: 'never',
});
const endpoints = {
  query: relevanceEndpoint('getReleUserPhoneList'),
  apply: relevanceEndpoint('applyDeviceRelevance', 'productTypeId', 'releUserPhone'),
  cancel: relevanceEndpoint('cancelDeviceRelevance'),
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

const parseRelation = (result: unknown) =>
  parseRecords<RelevanceRecord>([result], {
    releStatus: asOptionalText,
    releType: asOptionalText,
    userPhone: asOptionalText,
    userDeviceMac: asOptionalText,
    businessId: asOptionalText,
  })[0];

export type Step = 'unknown' | 'apply' | 'wait' | 'accept' | 'chat' | 'reject';

/** By `releStatus`: pending, accepted, refused. */
const stepsByStatus = new Map<string | undefined, { applied: Step; asked: Step }>([
  ['0', { applied: 'wait', asked: 'accept' }],
  ['1', { applied: 'chat', asked: 'chat' }],
  ['2', { applied: 'reject', asked: 'apply' }],
]);

export class Interaction extends Screen<DeviceParams> {
  private readonly device = deviceOf(this);
  private readonly userDeviceMac = this.device.macAddress;
  readonly state = observableState({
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
  readonly busy = this.chat.link.busy;

  protected override onOpen() {
    this.busy.showWithoutTimeout();
    void this.queryDevice();
    this.chat.link.open();
  }

  protected override onClose() {
    this.chat.finishEditingReply();
  }

  async queryDevice() {
    this.state.isLost = false;
    const answer = await this.loadAnswer(endpoints.query, { userDeviceMac: this.userDeviceMac }, () => {
      this.state.isLost = true;
      this.busy.hide();
    });
    this.state.isLost = false;
    this.busy.hide();
    if (!answer.success) return this.showRefusal(endpoints.query, answer);
    const record = parseRelation(answer.result);
    if (!record) return void (this.state.step = 'apply');
    this.state.linkData = record;
    this.state.step =
      stepsByStatus.get(record.releStatus)?.[record.releType === '1' ? 'asked' : 'applied'] ?? this.state.step;
    this.chat.history.loadMessage(record.businessId);
  }

  apply() {
    const { textQuHaoInputValue: dialCode, phonePad } = this.state;
    const account = withoutSpaces(phonePad);
    if (!account) return this.toast(t('SC100034'));
    const releUserPhone = joinAccount({ dialCode, account });
    const values = { userDeviceMac: this.userDeviceMac, productTypeId: this.device.productBusinessId, releUserPhone };
    return this.runWithOverlay(async () => {
      if (!(await this.requestOrShowRefusal(endpoints.apply, values))) return;
      this.toast(t('WEATHER申请成功'));
      void this.queryDevice();
      Object.assign(this.state, { step: 'wait', linkData: { userPhone: releUserPhone } });
    });
  }

  cancel() {
    alert(t('WEATHER警告'), t('WEATHER确定解除'), [
      { text: t('SC10009') },
      { text: t('SC10008'), danger: true, onPress: () => void this.endRelation() },
    ]);
  }

  private async endRelation() {
    if (!(await this.requestOrShowRefusal(endpoints.cancel, { userDeviceMac: this.userDeviceMac }))) return;
    this.toast(t('WEATHER解除成功'));
    this.chat.finishEditingReply();
    this.state.step = 'apply';
    this.chat.notifyRelationEnded();
  }
}
