/** The sub-accounts of a main account. */
import { Screen, watched } from '../../navigation/Screen';
import { recordsOf, text } from '../../shell/backEnd/records';
import { categoriesOf, type UserDeviceClassify } from '../categories';
import { endpoints } from '../endpoints';

/** A sub-account as the back end lists it. */
export interface ZiZhangHao {
  businessId: string;
  userName: string;
  /** Parts divided by hyphens; the second is what it signs in with. */
  phone: string;
  password: string;
  /** The categories that it manages. */
  listDeviceClassify?: UserDeviceClassify[] | null;
}

export const subAccountsOf = (result: unknown) =>
  recordsOf<ZiZhangHao>(result, {
    businessId: text,
    userName: text,
    phone: text,
    password: text,
    listDeviceClassify: categoriesOf,
  });

export class SubAccounts extends Screen {
  readonly state = watched({
    zhangHaoLieBiao: [] as ZiZhangHao[],
    /** Whose deletion waits for the user's word. */
    deleteBusinessId: undefined as string | undefined,
  });

  protected override open() {
    this.listen('refzizhanghao', () => void this.queryChildUserDeviceClassify());
    void this.queryChildUserDeviceClassify();
  }

  async queryChildUserDeviceClassify() {
    const answer = await this.callToRead(endpoints.queryChildUserDeviceClassify);
    if (answer) this.state.zhangHaoLieBiao = subAccountsOf(answer.result);
  }

  deleteChildUser(): Promise<void> {
    return this.order(async () => {
      const { deleteBusinessId: businessId } = this.state;
      const answer = await this.ask(endpoints.deleteChildUser, { businessId });
      // Without an answer the dialog stays, to be tried again.
      if (!answer) return;
      if (businessId === this.state.deleteBusinessId) this.state.deleteBusinessId = undefined;
      if (answer.success) this.toast(answer.successMsg?.[0]);
      // Another phone may have been first.
      else this.refused(endpoints.deleteChildUser, answer);
      await this.queryChildUserDeviceClassify();
    });
  }
}
