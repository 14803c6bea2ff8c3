/** One sub-account: made, changed, and given categories to manage. */
import { Screen, observableState } from '../../navigation/Screen';
import type { ApiResult } from '../../shell/backEnd/rest';
import { emit } from '../../shell/events';
import { withoutSpaces } from '../account';
import { parseCategories, categoryEndpoints, isSharedWithMe, type UserDeviceClassify } from '../categories';
import { endpoints } from '../endpoints';
import { parseSubAccounts, type ZiZhangHao } from './SubAccounts';

export class SubAccountEditor extends Screen<{ ziZhangHao: ZiZhangHao }> {
  readonly state = observableState({
    /** The fields write into it. Until the account is made, `phone` is the bare extension that the user types. */
    ziZhangHao: (this.params.ziZhangHao ?? {}) as Partial<ZiZhangHao>,
    isCreate: !this.params.ziZhangHao,
    /** The main account's categories; `isFenPei` is 1 where the sub-account manages them too. */
    zhuZhangHaoFenZu: [] as (UserDeviceClassify & { isFenPei: 0 | 1 })[],
  });
  /** What was typed of a name and password stands against all that is read, until it is saved. */
  private unsavedInput: Record<string, string> = {};

  protected override onOpen() {
    void this.requestOrShowRefusal(endpoints.getCurUserInfo);
    void this.queryChildUserDeviceClassify();
  }

  protected override notifyScreensBelow() {
    emit('refzizhanghao');
  }

  setField(field: 'userName' | 'phone' | 'password', text: string) {
    if (field !== 'phone') this.unsavedInput = { ...this.unsavedInput, [field]: text };
    this.state.ziZhangHao = { ...this.state.ziZhangHao, [field]: text };
  }

  /** The back end judges the fields. Another phone may have changed what was not typed here. */
  submit() {
    const listEndpoint = {
      ...endpoints.queryChildUserDeviceClassify,
      hasNoVisibleResult: true,
      isRepeatable: true,
    } as const;
    return this.runWithOverlay(async () => {
      const answer = this.state.isCreate
        ? {}
        : await this.requestOrShowRefusal(listEndpoint, {}, lateAnswer => void this.save(lateAnswer));
      if (answer) await this.save(answer);
    });
  }

  private async save(listAnswer: ApiResult) {
    this.applyAnswer(listAnswer);
    const { unsavedInput } = this;
    const { isCreate, ziZhangHao } = this.state;
    const answer = await this.changeOrShowRefusal<{ businessId: string } | null>(
      isCreate ? endpoints.createChildUser : endpoints.updateChildUser,
      {
        childName: withoutSpaces(ziZhangHao.phone ?? ''),
        childBusinessId: ziZhangHao.businessId,
        password: ziZhangHao.password ?? '',
        nickName: ziZhangHao.userName ?? '',
      },
    );
    if (!answer) return;
    this.unsavedInput = Object.fromEntries(
      Object.entries(this.unsavedInput).filter(([name, text]) => text !== unsavedInput[name]),
    );
    // Whoever has taken the cover away may be typing the next one.
    if (isCreate && ziZhangHao.phone === this.state.ziZhangHao.phone) {
      this.state.ziZhangHao = { ...this.state.ziZhangHao, businessId: answer.result?.businessId };
      this.state.isCreate = false;
    }
    await this.onChangeSaved(answer.successMsg?.[0]);
  }

  /** Each tick is sent at once, and turns when the back end's lists have come again. */
  shouQuan(classifyBusinessId: string, isFenPei: 0 | 1): Promise<void> {
    return this.runWithOverlay(async () => {
      const answer = await this.changeOrShowRefusal(
        isFenPei ? endpoints.deleteChildUserDeviceClassify : endpoints.createChildUserDeviceClassify,
        { classifyBusinessId, childBusinessId: this.state.ziZhangHao.businessId },
      );
      if (answer) await this.onChangeSaved(answer.successMsg?.[0]);
    });
  }

  private onChangeSaved(message?: string): Promise<void> {
    this.toast(message);
    this.notifyScreensBelow();
    return this.queryChildUserDeviceClassify();
  }

  async queryChildUserDeviceClassify() {
    this.applyAnswer(await this.loadOrShowRefusal(endpoints.queryChildUserDeviceClassify));
    await this.getAllUserDeviceClassify();
  }

  private applyAnswer(answer?: ApiResult) {
    const { businessId } = this.state.ziZhangHao;
    const latest = parseSubAccounts(answer?.result).find(account => account.businessId === businessId);
    if (latest) this.state.ziZhangHao = { ...latest, ...this.unsavedInput };
  }

  async getAllUserDeviceClassify() {
    const answer = await this.loadOrShowRefusal(categoryEndpoints.getAllUserDeviceClassify);
    if (!answer) return;
    const grantedIds = new Set(this.state.ziZhangHao.listDeviceClassify?.map(({ businessId }) => businessId));
    this.state.zhuZhangHaoFenZu = parseCategories(answer.result)
      // Devices that others share can't be passed on.
      .filter(category => !isSharedWithMe(category))
      .map(category => ({ ...category, isFenPei: grantedIds.has(category.businessId) ? 1 : 0 }));
  }
}
