/** The sub-accounts of a main account. */
import { Screen, observableState } from '../../navigation/Screen';
import { parseRecords, asText } from '../../shell/backEnd/records';
import { parseCategories, type UserDeviceClassify } from '../categories';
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

export const parseSubAccounts = (result: unknown) =>
  parseRecords<ZiZhangHao>(result, {
    businessId: asText,
    userName: asText,
    phone: asText,
    password: asText,
    listDeviceClassify: parseCategories,
  });

export class SubAccounts extends Screen {
  readonly state = observableState({
    zhangHaoLieBiao: [] as ZiZhangHao[],
    /** Whose deletion waits for the user's word. */
    deleteBusinessId: undefined as string | undefined,
  });

  protected override onOpen() {
    this.listen('refzizhanghao', () => void this.queryChildUserDeviceClassify());
    void this.queryChildUserDeviceClassify();
  }

  async queryChildUserDeviceClassify() {
    const answer = await this.loadOrShowRefusal(endpoints.queryChildUserDeviceClassify);
    if (answer) this.state.zhangHaoLieBiao = parseSubAccounts(answer.result);
  }

  deleteChildUser(): Promise<void> {
    return this.runWithOverlay(async () => {
      const { deleteBusinessId: businessId } = this.state;
      const answer = await this.sendRequest(endpoints.deleteChildUser, { businessId });
      // Without an answer the dialog stays, to be tried again.
      if (!answer) return;
      if (businessId === this.state.deleteBusinessId) this.state.deleteBusinessId = undefined;
      if (answer.success) this.toast(answer.successMsg?.[0]);
      // Another phone may have been first.
      else this.showRefusal(endpoints.deleteChildUser, answer);
      await this.queryChildUserDeviceClassify();
    });
  }
}
