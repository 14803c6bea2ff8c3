/** Reads a list of the back end for a page that has `ListState` in its place: an answer that went lost is no empty list. */
import type { Screen } from '../../../navigation/Screen';
import type { Endpoint, Value } from '../../../shell/backEnd/rest';

export async function readList(
  screen: Screen,
  state: { isLost: boolean },
  endpoint: Endpoint,
  values: Record<string, Value>,
  onResult: (result: unknown) => void,
): Promise<void> {
  state.isLost = false;
  const answer = await screen.loadOrShowRefusal(endpoint, values, () => (state.isLost = true));
  state.isLost = !answer;
  if (answer) onResult(answer.result);
}
