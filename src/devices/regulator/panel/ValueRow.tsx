/** A number of a regulator with its name; a tap opens the keypad. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';

import { ValueBox } from '../../../widgets/entry/NumberField';
import { Row } from '../../../widgets/Page';
import type { Panel } from './Panel';
import type { ValueName } from './values';

interface ValueRowProps {
  panel: Panel;
  name: ValueName;
  value: number;
  last?: boolean;
  /** Before the box, so that all boxes of a card are in line. */
  children?: ReactNode;
}

export const ValueRow = observer(({ panel, name, value, last, children }: ValueRowProps) => {
  const { title, ...valueBox } = panel.formatValue(name, value);
  return (
    <Row
      label={title}
      last={last}
      value={children}
      end={<ValueBox {...valueBox} label={title} onPress={() => panel.openKeypad(name, value)} testID={name} />}
    />
  );
});
