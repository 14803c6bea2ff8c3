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
import { colors, font, gutter, type Tone } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { KeypadView } from '../entry/KeypadView';
import { registers } from '../readings/registers';
import type { DataGroupForm } from './DataGroupForm';
import { fieldText, fieldUnit, type GroupField, type TypedField } from './groupRecord';

interface Props {
  form: DataGroupForm;
}

/** A row without a badge of its own wears its unit. */
const limits: { field: TypedField; tone: Tone; badge?: string }[] = [
  { field: 'S-LVP', tone: 'blue' },
  { field: 'S-OVP', tone: 'red' },
  { field: 'S-OCP', tone: 'accent' },
  { field: 'S-OPP', tone: 'accent' },
  { field: 'S-OTP', tone: 'red' },
  { field: 'S-ETP', tone: 'red' },
  { field: 'S-OAH', tone: 'green' },
  { field: 'S-OWH', tone: 'green', badge: 'Wh' },
];
const groups = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9];

export const DataGroupPage = observer(({ form }: Props) => (
  <Page
    fixed={<Button text={t('SC100020')} onPress={() => form.xiuGaiShuJuZu()} testID="submit" />}
    testID="data-group"
  >
    <GroupBar form={form} />
    <View style={styles.points}>
      {(['V-SET', 'I-SET'] as const).map(field => (
        <View key={field} style={styles.fill}>
          <Card style={styles.point}>
            <View style={styles.pointHead}>
              <Badge tone={field === 'V-SET' ? 'green' : 'blue'} text={registers[field].unit} />
              <Text style={styles.label}>{field}</Text>
            </View>
            <Box form={form} field={field} />
          </Card>
        </View>
      ))}
    </View>
    <Card>
      <CardHead title={chinese('保护参数')} />
      <Line field="S-INI" tone="grey">
        {form.group['S-INI'] === undefined ? <Text style={styles.unknown}>--</Text> : null}
        <Switch
          on={form.group['S-INI'] === undefined ? undefined : form.group['S-INI'] !== 0}
          label={t(registers['S-INI'].caption)}
          onPress={() => form.flipPowerOn()}
          testID="S-INI"
        />
      </Line>
      {limits
        .filter(({ field }) => field !== 'S-ETP' || form.plan.probeRow)
        .map(({ field, tone, badge }) => (
          <Line key={field} field={field} tone={tone} badge={badge ?? fieldUnit(form.group, field)}>
            <Box form={form} field={field} style={styles.limit} />
          </Line>
        ))}
      <Line field="S-OHP_H" tone="grey" badge="H">
        <Box form={form} field="S-OHP_H" style={styles.time} />
        <Text>:</Text>
        <Box form={form} field="S-OHP_M" style={styles.time} />
      </Line>
    </Card>
    <KeypadView keypad={form.keypad} />
  </Page>
));

const GroupBar = observer(({ form }: Props) => (
  <Card style={styles.barCard}>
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
            <Text style={[styles.groupText, on && styles.groupTextOn]}>{`M${group}`}</Text>
          </Touch>
        );
      })}
    </View>
  </Card>
));

const Line = (line: { field: GroupField; tone: Tone; badge?: string; children: ReactNode }) => (
  <View style={styles.line}>
    <Badge tone={line.tone} text={line.badge} picture={line.badge ? undefined : 'power'} />
    <Text style={styles.label}>{t(registers[line.field].caption)}</Text>
    <View style={styles.controls}>{line.children}</View>
  </View>
);

const Box = observer(({ form, field, style }: Props & { field: TypedField; style?: StyleProp<ViewStyle> }) => (
  <ValueBox
    label={t(registers[field].caption)}
    value={fieldText(form.group, field)}
    unit={fieldUnit(form.group, field)}
    onPress={() => form.edit(field)}
    style={style}
    testID={field}
  />
));

const styles = StyleSheet.create({
  fill: { flex: 1 },
  barCard: { paddingHorizontal: 4, paddingVertical: 4 },
  bar: { flexDirection: 'row' },
  group: { flex: 1, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 10 },
  groupOn: { backgroundColor: colors.accentGround },
  groupText: { fontSize: font.small, color: colors.quiet },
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
    borderTopColor: colors.line,
  },
  label: { flex: 1, fontSize: font.text },
  controls: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  unknown: { marginRight: 6, color: colors.quiet },
  limit: { minWidth: 124 },
  time: { minWidth: 56, paddingHorizontal: 8 },
});
