/** Draws a data group's form: the ten groups, the two set points, the limits, and Submit below them. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { chinese, t } from '../../../shell/i18n';
import { Badge } from '../../../widgets/marks/Badge';
import { Button } from '../../../widgets/buttons/Button';
import { Switch } from '../../../widgets/entry/Switch';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { Card, CardHead, Page } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { type Palette, paletteOf } from '../../../widgets/palettes';
import { colors, font, gutter, type Tone } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { KeypadView } from '../entry/KeypadView';
import { registers } from '../readings/registers';
import type { DataGroupForm } from './DataGroupForm';
import { fieldText, fieldUnit, type GroupField, type TypedField } from './groupRecord';

interface Props {
  form: DataGroupForm;
  palette: Palette;
}

/** A row without a badge of its own wears its unit. */
const limits: { field: TypedField; tone: Tone; badge?: string }[] = [
  { field: 'S-LVP', tone: 'cool' },
  { field: 'S-OVP', tone: 'bad' },
  { field: 'S-OCP', tone: 'accent' },
  { field: 'S-OPP', tone: 'accent' },
  { field: 'S-OTP', tone: 'bad' },
  { field: 'S-ETP', tone: 'bad' },
  { field: 'S-OAH', tone: 'good' },
  { field: 'S-OWH', tone: 'good', badge: 'Wh' },
];
const groups = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9];

/** `theme` is "dark" or "light". */
export const DataGroupPage = observer(({ form, theme }: { form: DataGroupForm; theme?: string }) => {
  const palette = paletteOf(theme);
  const card = [{ backgroundColor: palette.card }, !form.isRead && styles.unread];
  const label = [styles.label, { color: palette.text }];
  const isOn = form.group['S-INI'] === undefined ? undefined : form.group['S-INI'] !== 0;
  return (
    <Page
      fixed={<Button text={t('SC100020')} onPress={() => form.xiuGaiShuJuZu()} testID="submit" />}
      palette={palette}
      testID="data-group"
    >
      <GroupBar form={form} palette={palette} />
      <View style={styles.points}>
        {(['V-SET', 'I-SET'] as const).map(field => (
          <View key={field} style={styles.fill}>
            <Card style={[styles.point, card]}>
              <View style={styles.pointHead}>
                <Badge tone={field === 'V-SET' ? 'good' : 'cool'} text={registers[field].unit} />
                <Text style={label}>{field}</Text>
              </View>
              <Box form={form} palette={palette} field={field} />
            </Card>
          </View>
        ))}
      </View>
      <Card style={card}>
        <CardHead title={chinese('保护参数')} palette={palette} />
        <Line field="S-INI" palette={palette} tone="quiet">
          {isOn === undefined ? <Text style={[styles.unknown, { color: palette.quiet }]}>--</Text> : null}
          <Switch on={isOn} label={t(registers['S-INI'].caption)} onPress={() => form.flipPowerOn()} testID="S-INI" />
        </Line>
        {limits
          .filter(({ field }) => field !== 'S-ETP' || form.plan.probeRow)
          .map(({ field, tone, badge }) => (
            <Line key={field} field={field} palette={palette} tone={tone} badge={badge ?? fieldUnit(form.group, field)}>
              <Box form={form} palette={palette} field={field} style={styles.limit} />
            </Line>
          ))}
        <Line field="S-OHP_H" palette={palette} tone="quiet" badge="H">
          <Box form={form} palette={palette} field="S-OHP_H" style={styles.time} />
          <Text style={{ color: palette.text }}>:</Text>
          <Box form={form} palette={palette} field="S-OHP_M" style={styles.time} />
        </Line>
      </Card>
      <KeypadView keypad={form.keypad} />
    </Page>
  );
});

const GroupBar = observer(({ form, palette }: Props) => (
  <Card style={[styles.barCard, { backgroundColor: palette.card }]}>
    <View role="radiogroup" aria-label={t('数据组')} style={styles.bar}>
      {groups.map(group => {
        const on = group === form.state.dangQianShuJuZu;
        return (
          <Touch
            key={group}
            role="radio"
            on={on}
            onPress={() => form.select(group)}
            style={[styles.group, on && styles.groupOn]}
          >
            <Text style={[styles.groupText, { color: palette.quiet }, on && styles.groupTextOn]}>{`M${group}`}</Text>
          </Touch>
        );
      })}
    </View>
  </Card>
));

interface LineProps {
  field: GroupField;
  palette: Palette;
  tone: Tone;
  badge?: string;
  children: ReactNode;
}

const Line = ({ field, palette, tone, badge, children }: LineProps) => (
  <View style={[styles.line, { borderTopColor: palette.line }]}>
    <Badge tone={tone} text={badge} picture={badge ? undefined : 'power'} />
    <Text style={[styles.label, { color: palette.text }]}>{t(registers[field].caption)}</Text>
    <View style={styles.controls}>{children}</View>
  </View>
);

const Box = observer(({ form, palette, field, style }: Props & { field: TypedField; style?: StyleProp<ViewStyle> }) => (
  <ValueBox
    label={t(registers[field].caption)}
    value={fieldText(form.group, field)}
    unit={fieldUnit(form.group, field)}
    onPress={() => form.edit(field)}
    palette={palette}
    style={style}
    testID={field}
  />
));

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
