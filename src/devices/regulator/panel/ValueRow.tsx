/** A row with a value that the user changes with the keypad. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';

import { ValueBox } from '../../../widgets/entry/NumberField';
import { Row } from '../../../widgets/Page';
import type { Panel } from './Panel';
import type { ValueName } from './valueDefinitions';

interface ValueRowProps {
  panel: Panel;
  name: ValueName;
  value: number;
  last?: boolean;
  /** Shown to the left of the value, so that all values of a card are aligned. */
  children?: ReactNode;
}

export const ValueRow = observer(({ panel, name, value, last, children }: ValueRowProps) => {
  const { title, ...valueBox } = panel.describeValue(name, value);
  return (
    <Row
      label={title}
      last={last}
      value={children}
      endContent={<ValueBox {...valueBox} label={title} onPress={() => panel.openKeypad(name, value)} testID={name} />}
    />
  );
});
