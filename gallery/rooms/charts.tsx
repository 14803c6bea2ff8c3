/** Charts, gauges and the web chart. */
import type { Exhibit } from '../exhibit';

export const charts: Exhibit[] = [];
