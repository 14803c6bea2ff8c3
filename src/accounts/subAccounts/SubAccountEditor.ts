/** Creates or edits a sub-account, and selects the categories that it may use. */
import { Screen, observableState } from '../../navigation/Screen';
import type { ApiResult } from '../../shell/backEnd/rest';
import { emit } from '../../shell/events';
import { removeWhitespace } from '../account';
import { parseCategories, categoryEndpoints, isSharedWithMeCategory, type UserDeviceClassify } from '../categories';
import { endpoints } from '../endpoints';
import { parseSubAccounts, type ZiZhangHao } from './SubAccounts';

export class SubAccountEditor extends Screen<{ ziZhangHao: ZiZhangHao }> {
  readonly state = observableState({
    /**
     * The sub-account with the user's input. Until it is created, `phone` is only the sign-in name that the user types.
     */
    ziZhangHao: (this.params.ziZhangHao ?? {}) as Partial<ZiZhangHao>,
    /** Whether the sub-account doesn't exist yet. */
    isCreate: !this.params.ziZhangHao,
    /** The main account's categories. `isFenPei` is 1 if the sub-account may use the category. */
    zhuZhangHaoFenZu: [] as (UserDeviceClassify & { isFenPei: 0 | 1 })[],
    /** Whether the categories could not be loaded, or it is unknown which ones the sub-account may use. */
    hasLoadingFailed: false,
  });
  /**
   * The name and password that the user has typed, until they are saved. They take precedence over the back end's
   * values.
   */
  private unsavedInput: Record<string, string> = {};
  private readonly markLoadingAsFailed = () => {
    this.state.hasLoadingFailed = true;
  };

  protected override onOpen() {
    // The response isn't used. But if the sign-in has expired, this request opens the sign-in screen.
    void this.loadOrShowError(endpoints.getCurUserInfo);
    void this.queryChildUserDeviceClassify();
  }

  protected override notifyScreensBelow() {
    emit('refzizhanghao');
  }

  setField(field: 'userName' | 'phone' | 'password', text: string) {
    if (field !== 'phone') this.unsavedInput = { ...this.unsavedInput, [field]: text };
    this.state.ziZhangHao = { ...this.state.ziZhangHao, [field]: text };
  }

  /**
   * Creates or updates the sub-account. Before an update, loads the latest values, because another phone may have
   * changed a field that the user hasn't edited here. The back end validates the input.
   */
  submit() {
    // Show an alert if there is no response, because nothing is saved then.
    const listEndpoint = {
      ...endpoints.queryChildUserDeviceClassify,
      alertsIfUnanswered: true,
      isRepeatable: true,
    } as const;
    return this.runWithOverlay(async () => {
      if (this.state.isCreate) {
        await this.saveSubAccount();
        return;
      }
      const updateSubAccount = (listAnswer: ApiResult) => {
        this.applySubAccountList(listAnswer);
        return this.saveSubAccount();
      };
      const listAnswer = await this.requestOrShowError(
        listEndpoint,
        {},
        { onSuccessAfterClose: lateAnswer => void updateSubAccount(lateAnswer) },
      );
      if (listAnswer) await updateSubAccount(listAnswer);
    });
  }

  private async saveSubAccount() {
    const savedInput = this.unsavedInput;
    const { isCreate, ziZhangHao } = this.state;
    const answer = await this.requestOrShowError<{ businessId: string } | null>(
      isCreate ? endpoints.createChildUser : endpoints.updateChildUser,
      {
        childName: removeWhitespace(ziZhangHao.phone ?? ''),
        childBusinessId: ziZhangHao.businessId,
        password: ziZhangHao.password ?? '',
        nickName: ziZhangHao.userName ?? '',
      },
    );
    if (!answer) return;
    // Keep what the user has typed during the request.
    const newInput = Object.entries(this.unsavedInput).filter(([field, text]) => text !== savedInput[field]);
    this.unsavedInput = Object.fromEntries(newInput);
    // The user can close the waiting overlay and type the next sub-account before the response arrives.
    const isSameSubAccount = ziZhangHao.phone === this.state.ziZhangHao.phone;
    if (isCreate && isSameSubAccount) {
      this.state.ziZhangHao = { ...this.state.ziZhangHao, businessId: answer.result?.businessId };
      this.state.isCreate = false;
    }
    await this.reloadAfterChange(answer.successMsg?.[0]);
  }

  /**
   * "Authorize": allows the sub-account to use a category, or forbids it if `isFenPei` is 1 ("assigned"). The checkbox
   * changes when the lists are reloaded.
   */
  shouQuan(classifyBusinessId: string, isFenPei: 0 | 1): Promise<void> {
    const endpoint = isFenPei ? endpoints.deleteChildUserDeviceClassify : endpoints.createChildUserDeviceClassify;
    return this.runWithOverlay(async () => {
      const childBusinessId = this.state.ziZhangHao.businessId;
      const answer = await this.requestOrShowError(endpoint, { classifyBusinessId, childBusinessId });
      if (answer) await this.reloadAfterChange(answer.successMsg?.[0]);
    });
  }

  private reloadAfterChange(message?: string): Promise<void> {
    this.toast(message);
    this.notifyScreensBelow();
    return this.queryChildUserDeviceClassify();
  }

  /** Loads the latest values of the sub-account, then the categories. */
  async queryChildUserDeviceClassify() {
    this.state.hasLoadingFailed = false;
    const listAnswer = await this.loadOrShowError(
      endpoints.queryChildUserDeviceClassify,
      {},
      { onMissingAnswer: this.markLoadingAsFailed },
    );
    this.applySubAccountList(listAnswer);
    await this.getAllUserDeviceClassify();
    if (!listAnswer) this.markLoadingAsFailed();
  }

  /** Shows the latest values of the sub-account, except for what the user has typed. */
  private applySubAccountList(listAnswer?: ApiResult) {
    const { businessId } = this.state.ziZhangHao;
    const latest = parseSubAccounts(listAnswer?.result).find(account => account.businessId === businessId);
    if (latest) this.state.ziZhangHao = { ...latest, ...this.unsavedInput };
  }

  /** Loads the main account's categories. */
  async getAllUserDeviceClassify() {
    const answer = await this.loadOrShowError(
      categoryEndpoints.getAllUserDeviceClassify,
      {},
      { onMissingAnswer: this.markLoadingAsFailed },
    );
    this.state.hasLoadingFailed = !answer;
    if (!answer) return;
    const grantedIds = new Set(this.state.ziZhangHao.listDeviceClassify?.map(({ businessId }) => businessId));
    this.state.zhuZhangHaoFenZu = parseCategories(answer.result)
      // A sub-account can't use devices that other accounts share with the main account.
      .filter(category => !isSharedWithMeCategory(category))
      .map(category => ({ ...category, isFenPei: grantedIds.has(category.businessId) ? 1 : 0 }));
  }
}
