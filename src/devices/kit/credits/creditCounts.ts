/** Loads how many credits are left, and deducts the credits for an export. */
import type { Screen } from '../../../navigation/Screen';
import { CryptoHelper } from '../../../shell/backEnd/CryptoHelper';
import { asOptionalNumber } from '../../../shell/backEnd/records';
import { type ApiResult, type Endpoint, request } from '../../../shell/backEnd/rest';
import { settings } from '../../../shell/settings';

/** The `businessType` of log credits. The types of the credits for alarm notices are in `noticeChannels`. */
export const logCreditsType = 1;

/** Route parameters of the screens that show or sell credits. */
export interface CreditParams {
  /** The `businessId` of the device. */
  sheBeiBusinessId: string;
  productBusinessId: string;
}

const creditEndpoints = {
  logs: {
    path: '/api/userDevice/getCurUserLogSurplusCount',
    query: ['type', 'deviceBusinessId', 'productBusinessId'],
    isRepeatable: true,
  },
  notices: {
    path: '/api/userDevice/getCurUserServiceSurplusCount',
    query: ['type', 'productBusinessId', 'deviceBusinessId'],
  },
  deduction: { path: '/api/userDevice/aliRiZhiCount', query: ['params'] },
} satisfies Record<string, Endpoint>;

const buildCreditQuery = (type: number, { sheBeiBusinessId, productBusinessId }: Partial<CreditParams>) => ({
  type,
  deviceBusinessId: sheBeiBusinessId,
  productBusinessId,
});

/**
 * Loads the number of remaining log credits of a device, or without `device`, of the whole account. Only the request
 * for a device is repeated until the back end responds. For the account, the result is `undefined` if there is no
 * response.
 */
export async function getCurUserLogSurplusCount(
  screen: Screen,
  device?: Partial<CreditParams>,
): Promise<number | undefined> {
  const answer = device
    ? await screen.loadWithRetries(creditEndpoints.logs, buildCreditQuery(logCreditsType, device))
    : await screen.sendRequest(creditEndpoints.logs);
  return asOptionalNumber(answer?.result);
}

/** Loads the remaining credits for one kind of alarm notices. */
export const getCurUserServiceSurplusCount = (screen: Screen, businessType: number, device: Partial<CreditParams>) =>
  screen.loadWithRetries(creditEndpoints.notices, buildCreditQuery(businessType, device));

/**
 * Deducts log credits for exported rows. Resolves to whether they were deducted. Doesn't send the request through a
 * `Screen`, because it must also be sent if the screen closes during the export.
 */
export async function aliCount(mac: string, rows: number): Promise<boolean> {
  // `mc` is the device's MAC address, `dt` a fixed code that the back end expects, and `cc` the number of rows.
  const params = CryptoHelper.aesEncryptBase64(
    JSON.stringify({ mc: mac, tp: '1', dt: settings.deductionCode, cc: String(rows) }),
  );
  const answer = await request<ApiResult | null>(creditEndpoints.deduction, { params }).catch(() => null);
  return answer?.success === true;
}
