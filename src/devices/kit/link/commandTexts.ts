/** Messages and values that devices of several families expect. */
import { DateUtils } from '../../../shell/dates';

/**
 * The usual form of a command. `param` is inserted as it is, so a text must include its quotes and a list its brackets.
 */
export const formatCommand = (method: string, param: string | number): string =>
  `{"method":"${method}","param":${param},"time":${DateUtils.getTimeStamp()}}`;

/**
 * Queries the status of a second-generation supply, on the topic "APPWT". `busAddress` is `null` for a supply without a
 * master.
 */
export const formatFindQuery = (busAddress: number | null): string =>
  `{"method":"find","add":${busAddress},"time":${DateUtils.getTimeStamp()}}`;

/** Queries the status of a supply or an AC meter, on the topic "PowerRefresh". */
export const formatRefreshQuery = (mac: string): string =>
  `{"method":"refresh", "MAC": "${mac}", "time":${DateUtils.getTimeStamp()}}`;

/**
 * The MAC address of the Wi-Fi module, which all channels of a controller share. A channel's own address has an
 * underscore and a number at the end.
 */
export const wifiModuleMac = (mac: string): string => mac.split('_')[0]!;

/** The present time in seconds, with up to three decimals. */
export const formatUnixTime = (): string => String(Date.now() / 1000);
