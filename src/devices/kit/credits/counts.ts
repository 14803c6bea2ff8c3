/** What is left of an account's credits, and what an export takes off them. */
import type { Screen } from '../../../navigation/Screen';
import { CryptoHelper } from '../../../shell/backEnd/crypto';
import { maybeNumber } from '../../../shell/backEnd/records';
import { type ApiResult, type Endpoint, request } from '../../../shell/backEnd/rest';
import { settings } from '../../../shell/settings';

/** The `businessType` of log credits; those of alarms stand with their channels. */
export const logCredits = 1;

/** What screens that count or sell credits are opened with. */
export interface CreditParams {
  sheBeiBusinessId: string;
  productBusinessId: string;
}

const calls = {
  logs: {
    path: '/api/userDevice/getCurUserLogSurplusCount',
    query: ['type', 'deviceBusinessId', 'productBusinessId'],
  },
  notices: {
    path: '/api/userDevice/getCurUserServiceSurplusCount',
    query: ['type', 'productBusinessId', 'deviceBusinessId'],
  },
  deduction: { path: '/api/userDevice/aliRiZhiCount', query: ['params'] },
} satisfies Record<string, Endpoint>;

const about = (type: number, { sheBeiBusinessId, productBusinessId }: Partial<CreditParams>) => ({
  type,
  deviceBusinessId: sheBeiBusinessId,
  productBusinessId,
});

/** Those for one device, or else the account's sum. An answer without a number is no answer. */
export const getCurUserLogSurplusCount = async (
  screen: Screen,
  device?: Partial<CreditParams>,
): Promise<number | undefined> =>
  maybeNumber((await screen.ask(calls.logs, device && about(logCredits, device)))?.result);

export const getCurUserServiceSurplusCount = (screen: Screen, businessType: number, device: Partial<CreditParams>) =>
  screen.askToRead(calls.notices, about(businessType, device));

/** Belongs to no screen: it also goes out while one closes. Tells whether the rows were taken off. */
export async function aliCount(mac: string, rows: number): Promise<boolean> {
  const params = CryptoHelper.aesEncryptBase64(
    JSON.stringify({ mc: mac, tp: '1', dt: settings.deductionCode, cc: String(rows) }),
  );
  const answer = await request<ApiResult | null>(calls.deduction, { params }).catch(() => null);
  return answer?.success === true;
}
