/** The three ways in which an order stands in a list. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { usePageSize } from '../../../widgets/usePageSize';
import { Pill } from '../../../widgets/marks/Pill';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { type Column, TableHead, TableRow } from '../lists/TableRow';
import type { Order } from './orders';

/** The smallest phones have no room for them: there an order has two lines, and the list no head. */
const columns: Column[] = [
  // A time whole.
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

export const OrderHead = () =>
  usePageSize().isNarrow ? null : (
    <TableHead
      columns={columns}
      cells={(['ALISLSINDEX时间', 'ALISLSINDEX产品', 'ALISLSINDEX金额', 'ALISLSINDEX状态'] as const).map(key => (
        <SmallText key={key} text={t(key)} color={colors.quiet} />
      ))}
    />
  );

const OrderCells = ({ order, hasDot }: { order: Order; hasDot?: true }) =>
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
          <SmallText text={orderStateText(order)} color={hasDot && orderStateColor(order)} />
        </View>,
      ]}
    />
  );

export const renderDottedOrder = (order: Order) => <OrderCells order={order} hasDot />;
export const renderPlainOrder = (order: Order) => <OrderCells order={order} />;

/** For a list without a head. */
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
