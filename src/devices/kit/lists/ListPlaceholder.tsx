/** Shown in place of the rows while a list is loading, if loading has failed, or if the list is empty. */
import { EmptyState } from '../../../widgets/EmptyState';
import type { IconName } from '../../../widgets/Icon';
import { DelayedFadeIn } from '../../../widgets/DelayedFadeIn';
import { RetryMessage } from '../../../widgets/RetryMessage';
import { LoadingIndicator } from './PagedListView';

export interface ListPlaceholderProps {
  /** `undefined` until the list was loaded. */
  list: readonly unknown[] | undefined;
  /** Whether the last request has failed. Shows a message that the user can tap to try again. */
  hasLoadingFailed?: boolean;
  onRetry?: () => void;
  icon?: IconName;
  /** The message for an empty list. Without it, nothing is shown. */
  emptyTexts?: readonly string[];
}

export function ListPlaceholder({
  list,
  hasLoadingFailed,
  onRetry,
  icon = 'warning',
  emptyTexts,
}: ListPlaceholderProps) {
  // Shown even if the list was loaded before: the old rows stay below this message, but may be outdated.
  if (hasLoadingFailed) return <RetryMessage onRetry={onRetry} />;
  if (!list)
    return (
      <DelayedFadeIn delay={500}>
        <LoadingIndicator />
      </DelayedFadeIn>
    );
  if (list.length || !emptyTexts) return null;
  return <EmptyState icon={icon} lines={emptyTexts} />;
}
