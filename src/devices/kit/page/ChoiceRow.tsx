/** A row with a few choices side by side. */
import { SegmentedControl, type SegmentedControlProps } from '../../../widgets/entry/SegmentedControl';
import { Row, type RowProps } from '../../../widgets/Page';

type ChoiceRowProps<T> = SegmentedControlProps<T> & Pick<RowProps, 'last' | 'testID'>;

/**
 * `label` goes to the row as well as to the control. A `small` among the props would win, as the
 * spread comes after it.
 */
export const ChoiceRow = <T,>({ last, testID, ...controlProps }: ChoiceRowProps<T>) => (
  <Row label={controlProps.label} value={<SegmentedControl small {...controlProps} />} last={last} testID={testID} />
);
