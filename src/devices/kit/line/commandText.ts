/** The text in which most devices take a command. Those that want a blank or a quote more have a text of their own. */
import { DateUtils } from '../../../shell/dates';

/** `param` stands in it as it is given: what belongs in quotes or brackets brings them. */
export const commandText = (method: string, param: string | number): string =>
  `{"method":"${method}","param":${param},"time":${DateUtils.getTimeStamp()}}`;
