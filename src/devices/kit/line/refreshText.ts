/** Asks a supply or an AC meter for its status; goes to "PowerRefresh". */
import { DateUtils } from '../../../shell/dates';

export const refreshText = (mac: string): string =>
  `{"method":"refresh", "MAC": "${mac}", "time":${DateUtils.getTimeStamp()}}`;
