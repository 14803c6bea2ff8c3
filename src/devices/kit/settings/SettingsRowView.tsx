/** Draws one row of a settings page. */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { Switch } from '../../../widgets/entry/Switch';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import { Row } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { Slider } from '../../../widgets/slider/Slider';
import { useSliderLabel } from '../../../widgets/slider/useSliderLabel';
import { Text } from '../../../widgets/Text';
import { colors, font, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { ChoiceRow } from '../page/ChoiceRow';
import type { ListRow, SettingsRow, SliderRow, ToggleRow, ValueRow } from './rows';

interface Props<Kind> {
  row: Kind;
  last: boolean;
}

export function SettingsRowView({
  row,
  last,
  customElement,
}: Props<SettingsRow> & { customElement?: ReactNode }): ReactNode {
  switch (row.kind) {
    case 'section':
      return null;
    case 'warning':
      return (
        <Text style={styles.warning} testID={row.id}>
          {row.label}
        </Text>
      );
    case 'custom':
      return <Row label={row.label} value={customElement} last={last} />;
    case 'value':
      return <ValueRowView row={row} last={last} />;
    case 'switch':
      return <ToggleRowView row={row} last={last} />;
    case 'options':
      return <ChoiceRow {...row} last={last} testID={row.id} />;
    case 'list':
      return <ListRowView row={row} last={last} />;
    case 'slider':
      return <SliderRowView row={row} last={last} />;
  }
}

const RowIconButton = ({
  id,
  iconButton: { label, icon, onPress },
}: Required<Pick<ToggleRow, 'id' | 'iconButton'>>) => (
  <Touch label={label} onPress={onPress} hitSlop={4} style={styles.iconButton} testID={`${id}-icon`}>
    <Icon name={icon} size={20} color={colors.accentDeep} />
  </Touch>
);

const ValueRowView = ({
  row: { id, label, detail, value, icon, isHighlighted, iconButton, onPress },
  last,
}: Props<Omit<ValueRow, 'kind'>>) => (
  <Row
    label={label}
    detail={detail}
    onPress={onPress}
    last={last}
    value={
      value ? (
        <Text numberOfLines={2} style={[styles.value, isHighlighted && styles.highlightedValue]}>
          {value}
        </Text>
      ) : null
    }
    endContent={
      iconButton ? (
        <RowIconButton id={id} iconButton={iconButton} />
      ) : (
        icon && <Icon name={icon} size={20} color={isHighlighted ? colors.accent : colors.faint} />
      )
    }
    testID={id}
  />
);

const ToggleRowView = ({ row: { id, label, on, onSwitch, icon, iconButton, onPress }, last }: Props<ToggleRow>) => (
  <Row
    label={label}
    icon={icon}
    last={last}
    onPressLabel={onPress}
    value={
      <>
        {iconButton ? <RowIconButton id={id} iconButton={iconButton} /> : null}
        <Switch on={on} disabled={false} label={label} onPress={() => onSwitch(!on)} testID={id} />
      </>
    }
  />
);

function ListRowView({ row, last }: Props<ListRow>) {
  const [visible, setVisible] = useState(false);
  const close = () => setVisible(false);
  return (
    <>
      <ValueRowView
        row={{ id: row.id, label: row.label, value: row.value, onPress: () => setVisible(true) }}
        last={last}
      />
      <ChoiceDialog
        visible={visible}
        title={row.title ?? row.label}
        choices={row.choices}
        selected={row.selected}
        onChoice={value => {
          close();
          row.onChoice(value);
        }}
        onClose={close}
        closeOnTitlePress={row.ignoresBackKey}
        onBackKey={row.ignoresBackKey ? undefined : close}
      />
    </>
  );
}

function SliderRowView({
  row: { id, text: reportedText = '', formatValue, textWidth, ...slider },
  last,
}: Props<SliderRow>) {
  const { text = reportedText, handlers } = useSliderLabel({
    ...slider,
    formatValue: formatValue ?? (() => reportedText),
    hideOnRelease: true,
  });
  return (
    <Row
      label={slider.label}
      last={last}
      value={
        <>
          <View style={[styles.slider, textWidth ? styles.shortSlider : null]}>
            <Slider {...slider} {...handlers} testID={id} />
          </View>
          {text || textWidth ? (
            <Text style={[styles.value, styles.sliderText, { width: textWidth }]}>{text}</Text>
          ) : null}
        </>
      }
    />
  );
}

const styles = StyleSheet.create({
  value: { maxWidth: '55%', color: colors.quiet, textAlign: 'right' },
  highlightedValue: { color: colors.accentDeep, fontWeight: '600' },
  warning: {
    marginTop: 10,
    padding: 10,
    borderRadius: radius.field,
    backgroundColor: colors.badSoft,
    color: colors.bad,
    fontSize: font.small,
    lineHeight: 18,
  },
  iconButton: {
    width: 36,
    height: 36,
    borderRadius: 18,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentSoft,
  },
  slider: { width: '46%', paddingHorizontal: 13 },
  shortSlider: { width: '44%', paddingRight: 6 },
  sliderText: { minWidth: 20, fontVariant: ['tabular-nums'] },
});
