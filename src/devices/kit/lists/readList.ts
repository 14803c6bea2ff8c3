/** Reads a list of the back end for a page that has `ListState` in its place: an answer that went lost is no empty list. */
import type { ApiResult } from '../../../shell/backEnd/rest';

export async function readList(
  state: { isLost: boolean },
  ask: (lost: () => void) => Promise<ApiResult | undefined>,
  read: (result: unknown) => void,
): Promise<void> {
  state.isLost = false;
  const answer = await ask(() => (state.isLost = true));
  state.isLost = !answer;
  if (answer) read(answer.result);
}
