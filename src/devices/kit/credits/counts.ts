/** What is left of an account's credits, and what an export takes off them. */
import type { Screen } from '../../../navigation/Screen';
import { CryptoHelper } from '../../../shell/backEnd/CryptoHelper';
import { asOptionalNumber } from '../../../shell/backEnd/records';
import { type ApiResult, type Endpoint, request } from '../../../shell/backEnd/rest';
import { settings } from '../../../shell/settings';

/** The `businessType` of log credits; those of alarms stand with their channels. */
export const logCreditsType = 1;

/** What screens that count or sell credits are opened with. */
export interface CreditParams {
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

const creditQuery = (type: number, { sheBeiBusinessId, productBusinessId }: Partial<CreditParams>) => ({
  type,
  deviceBusinessId: sheBeiBusinessId,
  productBusinessId,
});

/** Those for one device, which its page reads; or else the account's sum, which an export asks for and may not get. */
export async function getCurUserLogSurplusCount(
  screen: Screen,
  device?: Partial<CreditParams>,
): Promise<number | undefined> {
  const answer = await (device
    ? screen.loadAnswer(creditEndpoints.logs, creditQuery(logCreditsType, device))
    : screen.sendRequest(creditEndpoints.logs));
  return asOptionalNumber(answer?.result);
}

export const getCurUserServiceSurplusCount = (screen: Screen, businessType: number, device: Partial<CreditParams>) =>
  screen.loadAnswer(creditEndpoints.notices, creditQuery(businessType, device));

/** Belongs to no screen: it also goes out while one closes. Tells whether the rows were taken off. */
export async function aliCount(mac: string, rows: number): Promise<boolean> {
  const params = CryptoHelper.aesEncryptBase64(
    JSON.stringify({ mc: mac, tp: '1', dt: settings.deductionCode, cc: String(rows) }),
  );
  const answer = await request<ApiResult | null>(creditEndpoints.deduction, { params }).catch(() => null);
  return answer?.success === true;
}
