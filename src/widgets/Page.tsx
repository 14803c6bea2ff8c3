/** The layout of most screens: a scrolling page with white cards, and rows inside the cards. */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import type { Palette } from './palettes';
import { Icon, type IconName } from './Icon';
import { AppScrollView } from './AppScrollView';
import { Text } from './Text';
import { colors, font, gutter, radius, cardPadding } from './theme';
import { Touch } from './Touch';

export interface PageProps {
  children: ReactNode;
  /** Stays at the bottom of the page while the rest scrolls. */
  footer?: ReactNode;
  palette?: Palette;
  testID?: string;
}

export function Page({ children, footer, palette = colors, testID }: PageProps) {
  const { bottom } = useSafeAreaInsets();
  const background = { backgroundColor: palette.page };
  return (
    <View style={[styles.fill, background]} testID={testID}>
      <AppScrollView
        style={styles.fill}
        contentContainerStyle={[styles.content, { paddingBottom: footer ? gutter : gutter + bottom }]}
      >
        {children}
      </AppScrollView>
      {footer ? <View style={[styles.footer, background, { paddingBottom: gutter + bottom }]}>{footer}</View> : null}
    </View>
  );
}

export const Card = ({
  title,
  children,
  style,
}: {
  title?: string;
  children: ReactNode;
  style?: StyleProp<ViewStyle>;
}) => (
  <View>
    {title ? <Text style={styles.cardTitle}>{title}</Text> : null}
    <View style={[styles.card, style]}>{children}</View>
  </View>
);

/** The title row of a card. The children are shown at its right end. */
export const CardHeader = ({
  title,
  palette = colors,
  children,
}: {
  title: string;
  palette?: Palette;
  children?: ReactNode;
}) => (
  <View style={styles.header}>
    <Text role="heading" style={[styles.headerTitle, { color: palette.text }]}>
      {title}
    </Text>
    {children}
  </View>
);

export interface RowProps {
  label: string;
  /** A small line below the label. */
  detail?: string;
  /** Shown at the right: a text, a number or a control. */
  value?: ReactNode;
  icon?: IconName;
  /** Draws the icon on a softly colored tile. */
  iconTile?: boolean;
  /** Makes the whole row a button, with an arrow at its right end. */
  onPress?: () => void;
  /** Shown at the right end instead of the arrow. */
  endContent?: ReactNode;
  /** Makes only the label a button, for rows that also contain other controls. */
  onPressLabel?: () => void;
  /** Hides the dividing line below the row. Set this for the last row of a card. */
  last?: boolean;
  testID?: string;
}

export function Row({
  label,
  detail,
  value,
  icon,
  iconTile,
  onPress,
  endContent,
  onPressLabel,
  last,
  testID,
}: RowProps) {
  const labelTexts = (
    <>
      <Text style={styles.rowLabel}>{label}</Text>
      {detail ? <Text style={styles.rowDetail}>{detail}</Text> : null}
    </>
  );
  const content = (
    <>
      {icon ? (
        <View style={iconTile && styles.tile}>
          <Icon name={icon} size={iconTile ? 20 : 22} color={colors.accent} />
        </View>
      ) : null}
      {onPressLabel ? (
        <Touch onPress={onPressLabel} style={styles.rowTexts}>
          {labelTexts}
        </Touch>
      ) : (
        <View style={styles.rowTexts}>{labelTexts}</View>
      )}
      {typeof value === 'string' || typeof value === 'number' ? (
        <Text numberOfLines={1} style={styles.rowValue}>
          {value}
        </Text>
      ) : (
        value
      )}
      {endContent ?? (onPress ? <Icon name="forward" size={20} color={colors.faint} /> : null)}
    </>
  );
  const style = [styles.row, !last && styles.rowDivider];
  return onPress ? (
    <Touch onPress={onPress} testID={testID} style={style}>
      {content}
    </Touch>
  ) : (
    <View testID={testID} style={style}>
      {content}
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  content: { padding: gutter, gap: gutter },
  footer: { paddingHorizontal: gutter, paddingTop: gutter },
  card: { backgroundColor: colors.card, borderRadius: radius.card, paddingHorizontal: cardPadding },
  cardTitle: { color: colors.quiet, fontSize: font.small, marginLeft: 4, marginBottom: 8 },
  header: { minHeight: 54, paddingVertical: 6, flexDirection: 'row', alignItems: 'center', gap: 12 },
  headerTitle: { flex: 1, paddingVertical: 6, fontSize: font.text, fontWeight: '600' },
  row: { minHeight: 54, flexDirection: 'row', alignItems: 'center', gap: 12 },
  rowDivider: { borderBottomWidth: StyleSheet.hairlineWidth, borderBottomColor: colors.line },
  tile: {
    width: 34,
    height: 34,
    borderRadius: 10,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentSoft,
  },
  rowTexts: { flex: 1, alignSelf: 'stretch', justifyContent: 'center', gap: 2, paddingVertical: 8 },
  rowLabel: { fontSize: font.text },
  rowDetail: { color: colors.quiet, fontSize: font.small, fontVariant: ['tabular-nums'] },
  rowValue: { flexShrink: 1, color: colors.quiet, fontSize: font.text },
});
