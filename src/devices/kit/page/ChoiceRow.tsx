/** A row with a few choices side by side. */
import { Segments, type SegmentsProps } from '../../../widgets/entry/Segments';
import { Row, type RowProps } from '../../../widgets/Page';

type ChoiceRowProps<T> = SegmentsProps<T> & Pick<RowProps, 'last' | 'testID'>;

export const ChoiceRow = <T,>({ last, testID, ...choice }: ChoiceRowProps<T>) => (
  <Row label={choice.label} value={<Segments small {...choice} />} last={last} testID={testID} />
);
