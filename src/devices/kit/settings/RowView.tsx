/** One row of a settings page, of whatever kind. */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { Switch } from '../../../widgets/entry/Switch';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import { Row } from '../../../widgets/Page';
import { Picture } from '../../../widgets/Picture';
import { Slider } from '../../../widgets/slider/Slider';
import { useDraggedText } from '../../../widgets/slider/useDraggedText';
import { Text } from '../../../widgets/Text';
import { colors, font, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { ChoiceRow } from '../page/ChoiceRow';
import type { ListRow, SettingsRow, SliderRow, ToggleRow, ValueRow } from './rows';

interface Props<Kind> {
  row: Kind;
  last: boolean;
}

export function RowView({ row, last, own }: Props<SettingsRow> & { own?: ReactNode }): ReactNode {
  switch (row.kind) {
    case 'section':
      return null;
    case 'warning':
      return (
        <Text style={styles.warning} testID={row.id}>
          {row.label}
        </Text>
      );
    case 'own':
      return <Row label={row.label} value={own} last={last} />;
    case 'value':
      return <Value row={row} last={last} />;
    case 'switch':
      return <Toggle row={row} last={last} />;
    case 'options':
      return <ChoiceRow {...row} last={last} testID={row.id} />;
    case 'list':
      return <List row={row} last={last} />;
    case 'slider':
      return <Sliding row={row} last={last} />;
  }
}

const Icon = ({ id, icon: { label, picture, onPress } }: Required<Pick<ToggleRow, 'id' | 'icon'>>) => (
  <Touch label={label} onPress={onPress} reach={4} style={styles.icon} testID={`${id}-icon`}>
    <Picture name={picture} size={20} color={colors.accentDeep} />
  </Touch>
);

const Value = ({
  row: { id, label, detail, value, picture, offer, icon, onPress },
  last,
}: Props<Omit<ValueRow, 'kind'>>) => (
  <Row
    {...{ label, detail, onPress, last }}
    value={
      value ? (
        <Text numberOfLines={2} style={[styles.value, offer && styles.offer]}>
          {value}
        </Text>
      ) : null
    }
    end={
      icon ? (
        <Icon id={id} icon={icon} />
      ) : (
        picture && <Picture name={picture} size={20} color={offer ? colors.accent : colors.faint} />
      )
    }
    testID={id}
  />
);

const Toggle = ({ row: { id, label, on, onSwitch, picture, icon, onPress }, last }: Props<ToggleRow>) => (
  <Row
    {...{ label, picture, last }}
    onLabel={onPress}
    value={
      <>
        {icon ? <Icon id={id} icon={icon} /> : null}
        <Switch on={on} disabled={false} label={label} onPress={() => onSwitch(!on)} testID={id} />
      </>
    }
  />
);

function List({ row, last }: Props<ListRow>) {
  const [visible, setVisible] = useState(false);
  const close = () => setVisible(false);
  return (
    <>
      <Value row={{ id: row.id, label: row.label, value: row.value, onPress: () => setVisible(true) }} last={last} />
      <ChoiceDialog
        visible={visible}
        title={row.title ?? row.label}
        choices={row.choices}
        marked={row.marked}
        onChoice={value => {
          close();
          row.onChoice(value);
        }}
        onClose={close}
        titleCloses={row.firm}
        onBack={row.firm ? undefined : close}
      />
    </>
  );
}

function Sliding({ row: { id, text: told = '', textOf, textWidth, ...slider }, last }: Props<SliderRow>) {
  const { text = told, handlers } = useDraggedText({ ...slider, textOf: textOf ?? (() => told), dropsAtOnce: true });
  return (
    <Row
      label={slider.label}
      last={last}
      value={
        <>
          <View style={[styles.track, textWidth ? styles.shortTrack : null]}>
            <Slider {...slider} {...handlers} testID={id} />
          </View>
          {text || textWidth ? <Text style={[styles.value, styles.level, { width: textWidth }]}>{text}</Text> : null}
        </>
      }
    />
  );
}

const styles = StyleSheet.create({
  value: { maxWidth: '55%', color: colors.quiet, textAlign: 'right' },
  offer: { color: colors.accentDeep, fontWeight: '600' },
  warning: {
    marginTop: 10,
    padding: 10,
    borderRadius: radius.field,
    backgroundColor: colors.badSoft,
    color: colors.bad,
    fontSize: font.small,
    lineHeight: 18,
  },
  icon: {
    width: 36,
    height: 36,
    borderRadius: 18,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentSoft,
  },
  track: { width: '46%', paddingHorizontal: 13 },
  shortTrack: { width: '44%', paddingRight: 6 },
  level: { minWidth: 20, fontVariant: ['tabular-nums'] },
});
