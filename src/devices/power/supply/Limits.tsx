/** The fields for a supply's protection limits, its power-on state, and its baud rate and address on the bus. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { Card } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { parseShortText } from '../../kit/readings/readings';
import { registers, formatRegister, type EditableRegister, getRegisterUnit } from '../../kit/readings/registers';
import type { SupplyScreen } from './SupplyScreen';

interface Props {
  screen: SupplyScreen;
}

/** The fields from left to right, two in a row. A field with two registers has two boxes, for hours and minutes. */
const limitFields: [EditableRegister, EditableRegister?][] = [
  ['S-LVP'],
  ['S-OHP_H', 'S-OHP_M'],
  ['S-OVP'],
  ['S-OAH'],
  ['S-OCP'],
  ['S-OWH'],
  ['S-OPP'],
  ['S-OTP'],
];

const HalfWidthField = ({ caption, children }: { caption: string; children: ReactNode }) => (
  <View style={styles.half}>
    <Text style={styles.caption}>{caption}</Text>
    <View style={styles.boxes}>{children}</View>
  </View>
);

function LimitField({ screen, names: [first, second] }: Props & { names: [EditableRegister, EditableRegister?] }) {
  return (
    <HalfWidthField caption={t(registers[first].caption)}>
      <LimitBox screen={screen} name={first} hidesUnit={Boolean(second)} />
      {second ? <Text>:</Text> : null}
      {second ? <LimitBox screen={screen} name={second} hidesUnit /> : null}
    </HalfWidthField>
  );
}

const LimitBox = observer(({ screen, name, hidesUnit }: Props & { name: EditableRegister; hidesUnit: boolean }) => {
  const { supply } = screen.state;
  const caption = t(registers[name].caption);
  const unit = getRegisterUnit(supply, name);
  return (
    <ValueBox
      label={hidesUnit ? `${caption} (${unit})` : caption}
      value={formatRegister(supply, name)}
      unit={hidesUnit ? undefined : unit}
      onPress={() => screen.editRegister(name)}
      style={styles.box}
      testID={name}
    />
  );
});

export const Limits = observer(({ screen }: Props) => {
  const powerOnState = screen.switches['S-INI'];
  const caption = t(registers['S-INI'].caption);
  return (
    <Card style={styles.card}>
      {limitFields.map(names => (
        <LimitField key={names[0]} screen={screen} names={names} />
      ))}
      <HalfWidthField caption={caption}>
        <Switch
          on={powerOnState === undefined ? undefined : powerOnState !== 0}
          label={caption}
          onPress={() => screen.toggleSwitch('S-INI')}
          testID="S-INI"
        />
        <Text style={styles.caption}>
          {powerOnState === undefined ? '--' : t(powerOnState ? 'SC1000347' : 'SC1000346')}
        </Text>
      </HalfWidthField>
      {screen.hasProbeLimit ? <LimitField screen={screen} names={['S-ETP']} /> : null}
    </Card>
  );
});

export const BusSettingsFields = observer(({ screen }: Props) => {
  const { state } = screen;
  const fields = [
    ['rate', t('SC1000328'), state.boTeLv, () => (state.selectBoTeLvVisable = true)],
    ['address', t('SC1000329'), state.sheBeiDiZhi, () => screen.editAddress()],
  ] as const;
  return (
    <Card style={styles.card}>
      {fields.map(([id, label, value, onPress]) => (
        <HalfWidthField key={id} caption={`${label}:`}>
          <ValueBox label={label} value={parseShortText(value)} onPress={onPress} style={styles.box} testID={id} />
        </HalfWidthField>
      ))}
    </Card>
  );
});

const styles = StyleSheet.create({
  card: { flexDirection: 'row', flexWrap: 'wrap', paddingHorizontal: 7, paddingVertical: 7 },
  half: { width: '50%', gap: 5, paddingHorizontal: 5, paddingVertical: 6 },
  caption: { color: colors.quiet, fontSize: font.small },
  boxes: { minHeight: 38, flexDirection: 'row', alignItems: 'center', gap: 6 },
  box: { flex: 1, minWidth: 0, paddingHorizontal: 8 },
});
