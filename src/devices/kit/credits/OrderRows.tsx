/** The three ways in which an order stands in a list. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { useColumn } from '../../../widgets/column';
import { Pill } from '../../../widgets/marks/Pill';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { type Column, TableHead, TableRow } from '../lists/Table';
import type { Order } from './orders';

/** The smallest phones have no room for them: there an order has two lines, and the list no head. */
const columns: Column[] = [
  // A time whole.
  { width: 118, align: 'left' },
  { flex: 1, align: 'left' },
  { width: 40, align: 'right' },
  { width: 70, align: 'right' },
];

const stateOf = ({ paid }: Order) => t(paid ? 'ALISLSINDEX已完成' : 'ALISLSINDEX未付款');
const inkOf = ({ paid }: Order) => (paid ? colors.good : colors.accentDeep);

const Small = ({ text, color = colors.text }: { text: string; color?: string }) => (
  <Text style={[styles.small, { color }]}>{text}</Text>
);

export const OrderHead = () =>
  useColumn().narrow ? null : (
    <TableHead
      columns={columns}
      cells={(['ALISLSINDEX时间', 'ALISLSINDEX产品', 'ALISLSINDEX金额', 'ALISLSINDEX状态'] as const).map(key => (
        <Small key={key} text={t(key)} color={colors.quiet} />
      ))}
    />
  );

const OrderCells = ({ order, dot }: { order: Order; dot?: true }) =>
  useColumn().narrow ? (
    twoLineOrder(order)
  ) : (
    <TableRow
      columns={columns}
      cells={[
        <Small key="time" text={order.time} color={colors.quiet} />,
        <Small key="product" text={order.product} />,
        <Small key="amount" text={order.amount} />,
        <View key="state" style={styles.state}>
          {dot && <View style={[styles.dot, { backgroundColor: order.paid ? colors.good : colors.accent }]} />}
          <Small text={stateOf(order)} color={dot && inkOf(order)} />
        </View>,
      ]}
    />
  );

export const dottedOrder = (order: Order) => <OrderCells order={order} dot />;
export const plainOrder = (order: Order) => <OrderCells order={order} />;

/** For a list without a head. */
export const twoLineOrder = (order: Order) => (
  <View style={styles.row}>
    <View style={styles.left}>
      <Text>{order.product}</Text>
      <Text style={styles.time}>{order.time}</Text>
    </View>
    <View style={styles.right}>
      <Text style={styles.amount}>{order.amount}</Text>
      <Pill text={stateOf(order)} tone={order.paid ? 'good' : 'accent'} />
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
