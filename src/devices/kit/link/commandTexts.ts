/** Texts that devices of several families take, and what stands in them. */
import { DateUtils } from '../../../shell/dates';

/** Most devices take a command so. `param` stands in it as it is given: what belongs in quotes or brackets brings them. */
export const commandText = (method: string, param: string | number): string =>
  `{"method":"${method}","param":${param},"time":${DateUtils.getTimeStamp()}}`;

/** Asks a second-generation supply for its status; goes to "APPWT". `add` is its place on a master's bus, or null. */
export const findCommand = (busAddress: number | null): string =>
  `{"method":"find","add":${busAddress},"time":${DateUtils.getTimeStamp()}}`;

/** Asks a supply or an AC meter for its status; goes to "PowerRefresh". */
export const refreshCommand = (mac: string): string =>
  `{"method":"refresh", "MAC": "${mac}", "time":${DateUtils.getTimeStamp()}}`;

/** A channel's address is that of its controller with a number behind: the Wi-Fi module, which all share, has none. */
export const wifiModuleMac = (mac: string): string => mac.split('_')[0]!;

/** The phone's clock in seconds, with up to three decimals: some devices want it so in a message. */
export const unixTimeText = (): string => String(Date.now() / 1000);
