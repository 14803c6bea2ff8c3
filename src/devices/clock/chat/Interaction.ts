/**
 * Pairs the clock with the clock of another account, so that their owners can chat. The back end stores the pairing.
 * The other user accepts or rejects the request on their clock.
 */
import { removeWhitespace, joinAccount } from '../../../accounts/account';
import { type LoadOptions, Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { I18n, t } from '../../../shell/i18n';
import { asOptionalText, parseRecords } from '../../../shell/backEnd/records';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { deviceFromParams } from '../../kit/binding/deviceFromParams';
import { pairingQuery } from '../../kit/chat/ChatHistory';
import type { DeviceParams } from '../../record';
import { Chat } from './Chat';

const createRelevanceEndpoint = (name: string, ...extraFields: string[]): Endpoint => ({
  path: `/api/deviceRelevance/${name}`,
  query: ['userDeviceMac', ...extraFields],
  signInExpiryField: 'none',
});
const endpoints = {
  query: pairingQuery,
  apply: createRelevanceEndpoint('applyDeviceRelevance', 'productTypeId', 'releUserPhone'),
  cancel: createRelevanceEndpoint('cancelDeviceRelevance'),
};

/** A pairing of two clocks, which the back end calls "relevance". */
interface RelevanceRecord {
  /** "0": requested, "1": accepted, "2": rejected. */
  releStatus?: string;
  /** "1" if the other account has sent the request. */
  releType?: string;
  /** The other account. */
  userPhone?: string;
  /** MAC address of the other account's clock. */
  userDeviceMac?: string;
  businessId?: string;
}

const parsePairing = (result: unknown) =>
  parseRecords<RelevanceRecord>([result], {
    releStatus: asOptionalText,
    releType: asOptionalText,
    userPhone: asOptionalText,
    userDeviceMac: asOptionalText,
    businessId: asOptionalText,
  })[0];

export type Step = 'unknown' | 'apply' | 'wait' | 'accept' | 'chat' | 'reject';

/** The step for each `releStatus`. It depends on whether this account has sent or received the pairing request. */
const stepsByStatus = new Map<string | undefined, { ifSent: Step; ifReceived: Step }>([
  ['0', { ifSent: 'wait', ifReceived: 'accept' }],
  ['1', { ifSent: 'chat', ifReceived: 'chat' }],
  ['2', { ifSent: 'reject', ifReceived: 'apply' }],
]);

/** The time between two checks whether a pending request was accepted or rejected, in ms. */
const refreshInterval = 5000;

export class Interaction extends Screen<DeviceParams> {
  private readonly device = deviceFromParams(this);
  private readonly userDeviceMac = this.device.macAddress;
  readonly state = observableState({
    step: 'unknown' as Step,
    /** Whether the last request for the pairing has failed. The view then shows a retry button. */
    hasLoadingFailed: false,
    linkData: {} as RelevanceRecord,
    /** The dial code of the other account's phone number. */
    textQuHaoInputValue: '+86',
    /** The name of the country with this dial code. */
    textQuHaoInputName: I18n.locale === 'en' ? 'China' : '中国',
    /** Whether the country picker is open. */
    modalShow: false,
    /** The phone number or email address that the user has typed. */
    phonePad: '',
  });
  readonly chat = new Chat(this, this.userDeviceMac, {
    getPartnerMac: () => this.state.linkData.userDeviceMac,
    onEnded: () => void this.refreshPairing(),
  });
  readonly busy = this.chat.link.busy;
  private isLoadingPairing = false;

  protected override onOpen() {
    this.busy.showWithoutTimeout();
    void this.queryDevice();
    this.chat.link.open();
    this.runEvery(refreshInterval, () => {
      const isPending = this.state.step === 'wait' || this.state.step === 'accept';
      // A new request would discard the response to the last one. On a slow connection, there would never be a result.
      if (isPending && !this.isLoadingPairing) void this.refreshPairing();
    });
  }

  protected override onClose() {
    this.chat.finishEditingReply();
  }

  /** Loads the pairing from the back end and shows the matching step. */
  async queryDevice() {
    this.state.hasLoadingFailed = false;
    const onMissingAnswer = () => {
      this.state.hasLoadingFailed = true;
      this.busy.hide();
    };
    const answer = await this.loadPairing({ onMissingAnswer });
    this.state.hasLoadingFailed = false;
    this.busy.hide();
    if (answer.success) this.showPairing(answer.result);
    else this.showErrorOrSignIn(endpoints.query, answer);
  }

  /** Loads the pairing again, because the other user may have changed it. Shows no errors. */
  private async refreshPairing() {
    const { step } = this.state;
    const answer = await this.loadPairing();
    const hasUserChangedStep = step !== this.state.step;
    if (answer.success && !hasUserChangedStep) this.showPairing(answer.result);
  }

  private async loadPairing(options?: LoadOptions) {
    this.isLoadingPairing = true;
    const answer = await this.loadWithRetries(endpoints.query, { userDeviceMac: this.userDeviceMac }, options);
    this.isLoadingPairing = false;
    return answer;
  }

  private showPairing(result: unknown) {
    const record = parsePairing(result);
    if (!record) {
      this.state.step = 'apply';
      return;
    }
    this.state.linkData = record;
    const steps = stepsByStatus.get(record.releStatus);
    const isReceived = record.releType === '1';
    if (steps) this.state.step = isReceived ? steps.ifReceived : steps.ifSent;
    this.chat.history.loadMessage(record.businessId);
  }

  /** Sends a pairing request to the account that the user has typed. */
  apply() {
    const { textQuHaoInputValue: dialCode, phonePad } = this.state;
    const account = removeWhitespace(phonePad);
    if (!account) return this.toast(t('SC100034'));
    const releUserPhone = joinAccount({ dialCode, account });
    const values = { userDeviceMac: this.userDeviceMac, productTypeId: this.device.productBusinessId, releUserPhone };
    return this.runWithOverlay(async () => {
      if (!(await this.requestOrShowError(endpoints.apply, values))) return;
      this.toast(t('WEATHER申请成功'));
      void this.queryDevice();
      Object.assign(this.state, { step: 'wait', linkData: { userPhone: releUserPhone } });
    });
  }

  /** Asks the user, then ends the pairing or withdraws the request. */
  cancel() {
    alert(t('WEATHER警告'), t('WEATHER确定解除'), [
      { text: t('SC10009') },
      { text: t('SC10008'), danger: true, onPress: () => void this.endPairing() },
    ]);
  }

  private async endPairing() {
    if (!(await this.requestOrShowError(endpoints.cancel, { userDeviceMac: this.userDeviceMac }))) return;
    this.toast(t('WEATHER解除成功'));
    this.chat.finishEditingReply();
    this.state.step = 'apply';
    this.chat.notifyPairingEnded();
    // The response to an earlier request would show the old pairing again.
    if (this.isLoadingPairing) void this.refreshPairing();
  }
}
