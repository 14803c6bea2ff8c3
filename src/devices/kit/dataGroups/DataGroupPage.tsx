/** Draws a data group's form: the ten groups, the two set points, the limits, and Submit below them. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View, type ViewStyle } from 'react-native';

import { chinese, t } from '../../../shell/i18n';
import { Badge, type BadgeProps } from '../../../widgets/marks/Badge';
import { Button } from '../../../widgets/buttons/Button';
import { Switch } from '../../../widgets/entry/Switch';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { Card, CardHead, Page } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { paletteOf } from '../../../widgets/palettes';
import { colors, font, gutter } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { KeypadView } from '../entry/KeypadView';
import { BusyCover } from '../line/BusyCover';
import { registers } from '../readings/registers';
import type { DataGroupForm } from './DataGroupForm';
import { fieldText, fieldUnit, type GroupField, type TypedField } from './groupRecord';

/** Without a text of its own a row's badge has its unit. */
const rows: (BadgeProps & { field: GroupField })[] = [
  { field: 'S-INI', tone: 'quiet', picture: 'power', text: '' },
  { field: 'S-LVP', tone: 'cool' },
  { field: 'S-OVP', tone: 'bad' },
  { field: 'S-OCP', tone: 'accent' },
  { field: 'S-OPP', tone: 'accent' },
  { field: 'S-OTP', tone: 'bad' },
  { field: 'S-ETP', tone: 'bad' },
  { field: 'S-OAH', tone: 'good' },
  { field: 'S-OWH', tone: 'good', text: 'Wh' },
  { field: 'S-OHP_H', tone: 'quiet', text: 'H' },
];
const groups = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9];

/** `theme` is "dark" or "light". */
export const DataGroupPage = observer(({ form, theme }: { form: DataGroupForm; theme?: string }) => {
  const palette = paletteOf(theme);
  const { group, isRead, plan } = form;
  const [text, quiet] = [{ color: palette.text }, { color: palette.quiet }];
  const ground = { backgroundColor: palette.card };
  const card = [ground, !isRead && styles.unread];
  const isOn = group['S-INI'] === undefined ? undefined : group['S-INI'] !== 0;

  const box = (field: TypedField, style?: ViewStyle) => (
    <ValueBox
      label={t(registers[field].caption)}
      value={fieldText(group, field)}
      unit={fieldUnit(group, field)}
      onPress={() => form.edit(field)}
      palette={palette}
      style={style}
      testID={field}
    />
  );
  const controls = (field: GroupField) => {
    if (field === 'S-INI')
      return (
        <>
          {isOn === undefined ? <Text style={[styles.unknown, quiet]}>--</Text> : null}
          <Switch on={isOn} label={t(registers[field].caption)} onPress={() => form.flipPowerOn()} testID={field} />
        </>
      );
    if (field !== 'S-OHP_H') return box(field, styles.limit);
    return (
      <>
        {box('S-OHP_H', styles.time)}
        <Text style={text}>:</Text>
        {box('S-OHP_M', styles.time)}
      </>
    );
  };

  return (
    <Page
      fixed={<Button text={t('SC100020')} onPress={() => form.xiuGaiShuJuZu()} testID="submit" />}
      palette={palette}
      testID="data-group"
    >
      <Card style={[styles.barCard, ground]}>
        <View role="radiogroup" aria-label={t('数据组')} style={styles.bar}>
          {groups.map(number => {
            const on = number === form.state.dangQianShuJuZu;
            return (
              <Touch
                key={number}
                role="radio"
                on={on}
                onPress={() => form.select(number)}
                style={[styles.group, on && styles.groupOn]}
              >
                <Text style={[styles.groupText, quiet, on && styles.groupTextOn]}>{`M${number}`}</Text>
              </Touch>
            );
          })}
        </View>
      </Card>
      <View style={styles.points}>
        {(['V-SET', 'I-SET'] as const).map(field => (
          <View key={field} style={styles.fill}>
            <Card style={[styles.point, card]}>
              <View style={styles.pointHead}>
                <Badge tone={field === 'V-SET' ? 'good' : 'cool'} text={registers[field].unit} />
                <Text style={[styles.label, text]}>{field}</Text>
              </View>
              {box(field)}
            </Card>
          </View>
        ))}
      </View>
      <Card style={card}>
        <CardHead title={chinese('保护参数')} palette={palette} />
        {rows
          .filter(({ field }) => field !== 'S-ETP' || !plan.isClassic)
          .map(({ field, ...badge }) => (
            <View key={field} style={[styles.line, { borderTopColor: palette.line }]}>
              <Badge text={fieldUnit(group, field)} {...badge} />
              <Text style={[styles.label, text]}>{t(registers[field].caption)}</Text>
              <View style={styles.controls}>{controls(field)}</View>
            </View>
          ))}
      </Card>
      <KeypadView keypad={form.keypad} />
      <BusyCover busy={form.busy} firm />
    </Page>
  );
});

const styles = StyleSheet.create({
  fill: { flex: 1 },
  unread: { opacity: 0.45 },
  barCard: { paddingHorizontal: 4, paddingVertical: 4 },
  bar: { flexDirection: 'row' },
  group: { flex: 1, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 10 },
  groupOn: { backgroundColor: colors.accentGround },
  groupText: { fontSize: font.small },
  groupTextOn: { color: colors.card, fontWeight: '700' },
  points: { flexDirection: 'row', gap: gutter },
  point: { gap: 10, paddingHorizontal: 12, paddingVertical: 12 },
  pointHead: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  line: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  label: { flex: 1, fontSize: font.text },
  controls: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  unknown: { marginRight: 6 },
  limit: { minWidth: 124 },
  time: { minWidth: 56, paddingHorizontal: 8 },
});
