/** Rows for lists of orders: table rows with or without a colored dot, and rows of two lines. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { usePageSize } from '../../../widgets/usePageSize';
import { Pill } from '../../../widgets/indicators/Pill';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { type Column, TableHeader, TableRow } from '../lists/TableRow';
import type { Order } from './orders';

/** Narrow phones have no space for columns: there, each order takes two lines and the table has no header. */
const columns: Column[] = [
  // Wide enough for a date with its time.
  { width: 118, align: 'left' },
  { flex: 1, align: 'left' },
  { width: 40, align: 'right' },
  { width: 70, align: 'right' },
];

const orderStateText = ({ isPaid }: Order) => t(isPaid ? 'ALISLSINDEX已完成' : 'ALISLSINDEX未付款');
const orderStateColor = ({ isPaid }: Order) => (isPaid ? colors.good : colors.accentDeep);

const SmallText = ({ text, color = colors.text }: { text: string; color?: string }) => (
  <Text style={[styles.small, { color }]}>{text}</Text>
);

export const OrderTableHeader = () =>
  usePageSize().isNarrow ? null : (
    <TableHeader
      columns={columns}
      cells={(['ALISLSINDEX时间', 'ALISLSINDEX产品', 'ALISLSINDEX金额', 'ALISLSINDEX状态'] as const).map(key => (
        <SmallText key={key} text={t(key)} color={colors.quiet} />
      ))}
    />
  );

const OrderTableRow = ({ order, hasDot }: { order: Order; hasDot?: true }) =>
  usePageSize().isNarrow ? (
    renderTwoLineOrder(order)
  ) : (
    <TableRow
      columns={columns}
      cells={[
        <SmallText key="time" text={order.time} color={colors.quiet} />,
        <SmallText key="product" text={order.product} />,
        <SmallText key="amount" text={order.amount} />,
        <View key="state" style={styles.state}>
          {hasDot && <View style={[styles.dot, { backgroundColor: order.isPaid ? colors.good : colors.accent }]} />}
          <SmallText text={orderStateText(order)} color={hasDot ? orderStateColor(order) : undefined} />
        </View>,
      ]}
    />
  );

export const renderOrderWithStatusDot = (order: Order) => <OrderTableRow order={order} hasDot />;
export const renderOrderWithoutDot = (order: Order) => <OrderTableRow order={order} />;

/** For lists without an `OrderTableHeader`. */
export const renderTwoLineOrder = (order: Order) => (
  <View style={styles.row}>
    <View style={styles.left}>
      <Text>{order.product}</Text>
      <Text style={styles.time}>{order.time}</Text>
    </View>
    <View style={styles.right}>
      <Text style={styles.amount}>{order.amount}</Text>
      <Pill text={orderStateText(order)} tone={order.isPaid ? 'good' : 'accent'} />
    </View>
  </View>
);

const styles = StyleSheet.create({
  small: { fontSize: font.tiny, fontVariant: ['tabular-nums'] },
  state: { flexDirection: 'row', alignItems: 'center', gap: 3 },
  dot: { width: 6, height: 6, borderRadius: 3 },
  row: {
    paddingVertical: 10,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.line,
  },
  left: { flex: 1, gap: 4 },
  right: { alignItems: 'flex-end', gap: 4 },
  time: { color: colors.quiet, fontSize: font.small },
  amount: { fontWeight: '600' },
});
