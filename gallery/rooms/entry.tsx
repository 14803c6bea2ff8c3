/** What is typed, switched, dragged and chosen. */
import type { Exhibit } from '../exhibit';

export const entry: Exhibit[] = [];
