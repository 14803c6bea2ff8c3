/**
 * The row of status cells of a power supply or an AC meter: a wide button for the output, and small cells beside it.
 */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { Card } from '../../widgets/Page';
import { Icon, type IconName } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font, radius, type Tone, tones } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';

export interface Cell {
  id: string;
  label: string;
  text?: string;
  icon?: IconName;
  tone?: Tone;
  /** Whether the switch is on. Without it, a cell that can be tapped is a button. */
  isOn?: boolean;
  /** Shows an animation instead of the icon and the texts. */
  isAnimated?: boolean;
  onPress?: () => void;
}

/** Renders a cell with `onPress` as a switch or a button. Other cells are read-only. */
export function CellFrame({ cell, style, children }: { cell: Cell; style: StyleProp<ViewStyle>; children: ReactNode }) {
  const { id, label, text, isOn, onPress } = cell;
  const accessibleName = text ? `${label} ${text}` : label;
  return onPress ? (
    <Touch
      label={accessibleName}
      role={isOn === undefined ? 'button' : 'switch'}
      on={isOn}
      onPress={onPress}
      style={style}
      testID={id}
    >
      {children}
    </Touch>
  ) : (
    <View accessible role="group" aria-label={accessibleName} style={style} testID={id}>
      {children}
    </View>
  );
}

function IconOrBadge({ icon, text, tone = 'quiet' }: Cell) {
  if (icon) return <Icon name={icon} size={26} color={colors[tone]} />;
  const isAlarm = tone === 'bad';
  return (
    <View style={[styles.badge, isAlarm && styles.alarm]}>
      <Text style={[styles.badgeText, { color: isAlarm ? colors.card : tones[tone].color }]}>{text}</Text>
    </View>
  );
}

/** The first cell becomes the wide button. */
export function CellBar({ cells: [output, ...others] }: { cells: Cell[] }) {
  if (!output) return null;
  return (
    <Card style={styles.bar}>
      <CellFrame cell={output} style={[styles.output, { backgroundColor: tones[output.tone ?? 'quiet'].color }]}>
        <Text numberOfLines={1} style={styles.outputText}>
          {output.text}
        </Text>
      </CellFrame>
      {others.map(cell => (
        <CellFrame key={cell.id} cell={cell} style={styles.status}>
          <IconOrBadge {...cell} />
        </CellFrame>
      ))}
    </Card>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', paddingVertical: 10, paddingLeft: 10, paddingRight: 4 },
  output: {
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: 90,
    height: 46,
    marginRight: 4,
    borderRadius: radius.button,
    alignItems: 'center',
    justifyContent: 'center',
  },
  outputText: { color: colors.card, fontSize: font.text, fontWeight: '700' },
  status: {
    flexGrow: 0.3,
    minWidth: 34,
    paddingHorizontal: 3,
    height: 46,
    alignItems: 'center',
    justifyContent: 'center',
  },
  badge: { paddingVertical: 4, borderRadius: 7 },
  alarm: { paddingHorizontal: 4, backgroundColor: colors.bad },
  badgeText: { fontSize: font.small, fontWeight: '700' },
});
