/** A number that is set on a thermostat, with its name. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { ValueBox } from '../../../widgets/entry/NumberField';
import { Row } from '../../../widgets/Page';
import type { Switches } from '../controls/Switches';
import type { ValueName, Values } from '../controls/Values';
import { labelText } from '../link/models';
import type { ThermostatLink } from '../link/ThermostatLink';

export interface ValueProps {
  values: Values;
  name: ValueName;
}

/** What the panels draw from. */
export interface PanelProps {
  link: ThermostatLink;
  switches: Switches;
  values: Values;
  /** The box in which a number is shown and entered. */
  box: (name: ValueName) => ReactNode;
}

/** Room for the longest value, so that the boxes of a card and the controls before them stand in line. */
export const inputSize = { width: 100 };

export const KeypadInput = observer(({ values, name }: ValueProps) => {
  const { title, unit } = values.configOf(name);
  return (
    <ValueBox
      label={labelText(title)}
      value={values.textOf(name)}
      unit={unit}
      disabled={!values.canEdit(name)}
      onPress={() => values.edit(name)}
      style={inputSize}
      testID={name}
    />
  );
});

type ValueRowProps = ValueProps & Pick<PanelProps, 'box'> & { last?: boolean; children?: ReactNode };

/** The children stand before the box, so that all boxes of a card are in line. */
export const ValueRow = observer(({ box, values, name, last, children }: ValueRowProps) => (
  <Row
    label={labelText(values.configOf(name).title)}
    last={last}
    value={
      <View style={styles.end}>
        {children}
        {box(name)}
      </View>
    }
  />
));

const styles = StyleSheet.create({ end: { flexDirection: 'row', alignItems: 'center', gap: 12 } });
