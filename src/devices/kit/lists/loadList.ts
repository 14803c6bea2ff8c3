/**
 * Loads a list from the back end, for a screen with a `ListPlaceholder`. Sets `state.hasLoadingFailed` if the back end
 * doesn't respond or returns an error, so that the screen doesn't show an empty list.
 */
import type { Screen } from '../../../navigation/Screen';
import type { Endpoint, Value } from '../../../shell/backEnd/rest';

export async function loadList(
  screen: Screen,
  state: { hasLoadingFailed: boolean },
  endpoint: Endpoint,
  values: Record<string, Value>,
  onResult: (result: unknown) => void,
): Promise<void> {
  state.hasLoadingFailed = false;
  const onMissingAnswer = () => (state.hasLoadingFailed = true);
  const answer = await screen.loadOrShowError(endpoint, values, { onMissingAnswer });
  state.hasLoadingFailed = !answer;
  if (answer) onResult(answer.result);
}
