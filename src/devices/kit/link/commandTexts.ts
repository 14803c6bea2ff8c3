/** Messages and values that devices of several families expect. */
import { DateUtils } from '../../../shell/dates';

/**
 * Creates a command in the form that most devices expect. `param` is inserted as it is: pass a text with its quotes,
 * and a list with its brackets.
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
 * Returns the MAC address of the Wi-Fi module behind a device. All channels of a controller share one module. The
 * address of a channel is that of the module, with an underscore and a number at the end.
 */
export const wifiModuleMac = (mac: string): string => mac.split('_')[0]!;

/** The present time in seconds, with up to three decimals. */
export const formatUnixTime = (): string => String(Date.now() / 1000);
