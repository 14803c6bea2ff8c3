/** The PWM output that one relay product has, as its device reports it. */
import type { Report } from '../../shell/report';
import { numberOf } from '../kit/wire';

/** Nothing new when the report does not say whether the output is on. */
export function pwmOf(report: Report): { duty?: number; zhanKongBiQiYong?: boolean } {
  const on = numberOf(report.switch);
  return on === 0 || on === 1 ? { duty: numberOf(report.duty) || 0, zhanKongBiQiYong: on === 1 } : {};
}
