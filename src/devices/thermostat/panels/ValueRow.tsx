/** A row with the name of a number that the user can set on a thermostat, and the input for it. */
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

/** The props that most cards of a thermostat need. */
export interface PanelProps {
  link: ThermostatLink;
  switches: Switches;
  values: Values;
  /** Renders the input that shows and changes a number. */
  renderInput: (name: ValueName) => ReactNode;
}

/** Wide enough for the longest value. All inputs have this width, so that they are aligned. */
export const inputSize = { width: 100 };

/** Shows a number, and opens the keypad when the user taps it. */
export const KeypadInput = observer(({ values, name }: ValueProps) => {
  const { title, unit } = values.getValueConfig(name);
  return (
    <ValueBox
      label={labelText(title)}
      value={values.getReportedText(name)}
      unit={unit}
      disabled={!values.canEdit(name)}
      onPress={() => values.openKeypad(name)}
      style={inputSize}
      testID={name}
    />
  );
});

type ValueRowProps = ValueProps & Pick<PanelProps, 'renderInput'> & { last?: boolean; children?: ReactNode };

/** The children are to the left of the input, so that all inputs of a card are aligned. */
export const ValueRow = observer(({ renderInput, values, name, last, children }: ValueRowProps) => (
  <Row
    label={labelText(values.getValueConfig(name).title)}
    last={last}
    value={
      <View style={styles.end}>
        {children}
        {renderInput(name)}
      </View>
    }
  />
));

const styles = StyleSheet.create({ end: { flexDirection: 'row', alignItems: 'center', gap: 12 } });
