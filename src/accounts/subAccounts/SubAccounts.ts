/** The list of a main account's sub-accounts. */
import { Screen, observableState } from '../../navigation/Screen';
import { parseRecords, asText } from '../../shell/backEnd/records';
import { parseCategories, type UserDeviceClassify } from '../categories';
import { endpoints } from '../endpoints';

/** A sub-account, as the back end sends it. */
export interface ZiZhangHao {
  businessId: string;
  userName: string;
  /** Several parts, separated by hyphens. The second part is the name for signing in. */
  phone: string;
  password: string;
  /** The categories that the sub-account may use. */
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
    /** The sub-accounts. */
    zhangHaoLieBiao: [] as ZiZhangHao[],
    hasLoadingFailed: false,
    /** The id of the sub-account to delete, while the confirmation dialog is open. */
    deleteBusinessId: undefined as string | undefined,
  });

  protected override onOpen() {
    this.listen('refzizhanghao', () => void this.queryChildUserDeviceClassify());
    void this.queryChildUserDeviceClassify();
  }

  /** Loads the sub-accounts with their categories. */
  async queryChildUserDeviceClassify() {
    this.state.hasLoadingFailed = false;
    const onMissingAnswer = () => (this.state.hasLoadingFailed = true);
    const answer = await this.loadOrShowError(endpoints.queryChildUserDeviceClassify, {}, { onMissingAnswer });
    this.state.hasLoadingFailed = !answer;
    if (answer) this.state.zhangHaoLieBiao = parseSubAccounts(answer.result);
  }

  deleteChildUser(): Promise<void> {
    return this.runWithOverlay(async () => {
      const { deleteBusinessId: businessId } = this.state;
      const answer = await this.sendRequest(endpoints.deleteChildUser, { businessId });
      this.showResult(endpoints.deleteChildUser, answer);
      // Without a response, keep the dialog open so that the user can try again.
      if (!answer) return;
      if (businessId === this.state.deleteBusinessId) this.state.deleteBusinessId = undefined;
      // Reload the list after an error too: another phone may have deleted the sub-account.
      await this.queryChildUserDeviceClassify();
    });
  }
}
