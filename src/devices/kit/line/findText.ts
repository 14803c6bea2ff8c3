/** Asks a second-generation supply for its status; goes to "APPWT". `add` is its place on a master's bus, or null. */
import { DateUtils } from '../../../shell/dates';

export const findText = (add: number | null): string =>
  `{"method":"find","add":${add},"time":${DateUtils.getTimeStamp()}}`;
