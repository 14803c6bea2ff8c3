/** One sub-account: made, changed, and given categories to manage. */
import { Screen, watched } from '../../navigation/Screen';
import type { ApiResult } from '../../shell/backEnd/rest';
import { emit } from '../../shell/events';
import { bareAccount } from '../account';
import { categoriesOf, categoryCalls, isReceived, type UserDeviceClassify } from '../categories';
import { endpoints } from '../endpoints';
import { subAccountsOf, type ZiZhangHao } from './SubAccounts';

export class SubAccountEditor extends Screen<{ ziZhangHao: ZiZhangHao }> {
  readonly state = watched({
    /** The fields write into it. Until the account is made, `phone` is the bare extension that the user types. */
    ziZhangHao: (this.params.ziZhangHao ?? {}) as Partial<ZiZhangHao>,
    isCreate: !this.params.ziZhangHao,
    /** The main account's categories; `isFenPei` is 1 where the sub-account manages them too. */
    zhuZhangHaoFenZu: [] as (UserDeviceClassify & { isFenPei: 0 | 1 })[],
  });
  /** What was typed of a name and password stands against all that is read, until it is saved. */
  private typed: Record<string, string> = {};

  protected override open() {
    void this.call(endpoints.getCurUserInfo);
    void this.queryChildUserDeviceClassify();
  }

  protected override tellBelow() {
    emit('refzizhanghao');
  }

  type(field: 'userName' | 'phone' | 'password', text: string) {
    if (field !== 'phone') this.typed = { ...this.typed, [field]: text };
    this.state.ziZhangHao = { ...this.state.ziZhangHao, [field]: text };
  }

  /** The back end judges the fields. Another phone may have changed what was not typed here. */
  submit() {
    const now = { ...endpoints.queryChildUserDeviceClassify, isUnseen: true, isRepeatable: true } as const;
    return this.order(async () => {
      const answer = this.state.isCreate ? {} : await this.call(now, {}, late => void this.save(late));
      if (answer) await this.save(answer);
    });
  }

  private async save(now: ApiResult) {
    this.take(now);
    const { typed } = this;
    const { isCreate, ziZhangHao } = this.state;
    const answer = await this.callToChange<{ businessId: string } | null>(
      isCreate ? endpoints.createChildUser : endpoints.updateChildUser,
      {
        childName: bareAccount(ziZhangHao.phone ?? ''),
        childBusinessId: ziZhangHao.businessId,
        password: ziZhangHao.password ?? '',
        nickName: ziZhangHao.userName ?? '',
      },
    );
    if (!answer) return;
    this.typed = Object.fromEntries(Object.entries(this.typed).filter(([name, text]) => text !== typed[name]));
    // Whoever has taken the cover away may be typing the next one.
    if (isCreate && ziZhangHao.phone === this.state.ziZhangHao.phone) {
      this.state.ziZhangHao = { ...this.state.ziZhangHao, businessId: answer.result?.businessId };
      this.state.isCreate = false;
    }
    await this.changed(answer.successMsg?.[0]);
  }

  /** Each tick is sent at once, and turns when the back end's lists have come again. */
  shouQuan(classifyBusinessId: string, isFenPei: 0 | 1): Promise<void> {
    return this.order(async () => {
      const answer = await this.callToChange(
        isFenPei ? endpoints.deleteChildUserDeviceClassify : endpoints.createChildUserDeviceClassify,
        { classifyBusinessId, childBusinessId: this.state.ziZhangHao.businessId },
      );
      if (answer) await this.changed(answer.successMsg?.[0]);
    });
  }

  private changed(message?: string): Promise<void> {
    this.toast(message);
    this.tellBelow();
    return this.queryChildUserDeviceClassify();
  }

  async queryChildUserDeviceClassify() {
    this.take(await this.callToRead(endpoints.queryChildUserDeviceClassify));
    await this.getAllUserDeviceClassify();
  }

  private take(answer?: ApiResult) {
    const { businessId } = this.state.ziZhangHao;
    const fresh = subAccountsOf(answer?.result).find(one => one.businessId === businessId);
    if (fresh) this.state.ziZhangHao = { ...fresh, ...this.typed };
  }

  async getAllUserDeviceClassify() {
    const answer = await this.callToRead(categoryCalls.getAllUserDeviceClassify);
    if (!answer) return;
    const granted = new Set(this.state.ziZhangHao.listDeviceClassify?.map(({ businessId }) => businessId));
    this.state.zhuZhangHaoFenZu = categoriesOf(answer.result)
      // Devices that others share can't be passed on.
      .filter(category => !isReceived(category))
      .map(category => ({ ...category, isFenPei: granted.has(category.businessId) ? 1 : 0 }));
  }
}
