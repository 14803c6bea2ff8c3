/** Icons, marks and pictures in motion. */
import type { Exhibit } from '../exhibit';

export const marks: Exhibit[] = [];
