/** The limits at which a supply stops its output, its state at power-up, and its place on the bus. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { Card } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { textOf } from '../../kit/readings/readings';
import { registers, shownOf, type TypedName, unitOf } from '../../kit/readings/registers';
import type { SupplyScreen } from './SupplyScreen';

interface Props {
  screen: SupplyScreen;
}

/** Cell by cell, two in a row; a cell may have two boxes. */
const limits: [TypedName, TypedName?][] = [
  ['S-LVP'],
  ['S-OHP_H', 'S-OHP_M'],
  ['S-OVP'],
  ['S-OAH'],
  ['S-OCP'],
  ['S-OWH'],
  ['S-OPP'],
  ['S-OTP'],
];

const Half = ({ caption, children }: { caption: string; children: ReactNode }) => (
  <View style={styles.half}>
    <Text style={styles.caption}>{caption}</Text>
    <View style={styles.boxes}>{children}</View>
  </View>
);

function Limit({ screen, names: [first, second] }: Props & { names: [TypedName, TypedName?] }) {
  return (
    <Half caption={t(registers[first].caption)}>
      <Box screen={screen} name={first} bare={Boolean(second)} />
      {second ? <Text>:</Text> : null}
      {second ? <Box screen={screen} name={second} bare /> : null}
    </Half>
  );
}

const Box = observer(({ screen, name, bare }: Props & { name: TypedName; bare: boolean }) => {
  const { supply } = screen.state;
  const [caption, unit] = [t(registers[name].caption), unitOf(supply, name)];
  return (
    <ValueBox
      label={bare ? `${caption} (${unit})` : caption}
      value={shownOf(supply, name)}
      unit={bare ? undefined : unit}
      onPress={() => screen.edit(name)}
      style={styles.box}
      testID={name}
    />
  );
});

export const Limits = observer(({ screen }: Props) => {
  const atPowerUp = screen.switches['S-INI'];
  const caption = t(registers['S-INI'].caption);
  return (
    <Card style={styles.card}>
      {limits.map(names => (
        <Limit key={names[0]} screen={screen} names={names} />
      ))}
      <Half caption={caption}>
        <Switch
          on={atPowerUp === undefined ? undefined : atPowerUp !== 0}
          label={caption}
          onPress={() => screen.flip('S-INI')}
          testID="S-INI"
        />
        <Text style={styles.caption}>{atPowerUp === undefined ? '--' : t(atPowerUp ? 'SC1000347' : 'SC1000346')}</Text>
      </Half>
      {screen.hasProbeLimit ? <Limit screen={screen} names={['S-ETP']} /> : null}
    </Card>
  );
});

export const BusRow = observer(({ screen }: Props) => {
  const { state } = screen;
  const fields = [
    ['rate', t('SC1000328'), state.boTeLv, () => (state.selectBoTeLvVisable = true)],
    ['address', t('SC1000329'), state.sheBeiDiZhi, () => screen.editAddress()],
  ] as const;
  return (
    <Card style={styles.card}>
      {fields.map(([id, label, value, open]) => (
        <Half key={id} caption={`${label}:`}>
          <ValueBox label={label} value={textOf(value)} onPress={open} style={styles.box} testID={id} />
        </Half>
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
