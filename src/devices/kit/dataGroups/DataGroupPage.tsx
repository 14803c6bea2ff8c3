/**
 * The page of a `DataGroupForm`: the selector for the ten groups, the two set points, the limits and the Submit button.
 */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View, type ViewStyle } from 'react-native';

import { keepChinese, t } from '../../../shell/i18n';
import { Badge, type BadgeProps } from '../../../widgets/indicators/Badge';
import { Button } from '../../../widgets/buttons/Button';
import { Switch } from '../../../widgets/entry/Switch';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { Card, CardHeader, Page } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { getPalette } from '../../../widgets/palettes';
import { colors, font, gutter } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { KeypadView } from '../entry/KeypadView';
import { BusyOverlayView } from '../link/BusyOverlayView';
import { registers } from '../readings/registers';
import type { DataGroupForm } from './DataGroupForm';
import { formatGroupField, groupFieldUnit, type GroupField, type EditableField } from './groupRecord';

/**
 * The rows for the limits, from top to bottom, each with the badge at its start. Without `text`, the badge shows the
 * unit.
 */
const rows: (BadgeProps & { field: GroupField })[] = [
  { field: 'S-INI', tone: 'quiet', icon: 'power', text: '' },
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
const groupNumbers = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9];

/** `theme` is "dark" or "light". */
export const DataGroupPage = observer(({ form, theme }: { form: DataGroupForm; theme?: string }) => {
  const palette = getPalette(theme);
  const { group, isLoaded, options } = form;
  const textStyle = { color: palette.text };
  const quietStyle = { color: palette.quiet };
  const background = { backgroundColor: palette.card };
  const cardStyle = [background, !isLoaded && styles.loading];
  const isOn = group['S-INI'] === undefined ? undefined : group['S-INI'] !== 0;

  const renderValueBox = (field: EditableField, style?: ViewStyle) => (
    <ValueBox
      label={t(registers[field].caption)}
      value={formatGroupField(group, field)}
      unit={groupFieldUnit(group, field)}
      onPress={() => form.openKeypad(field)}
      palette={palette}
      style={style}
      testID={field}
    />
  );
  const renderControls = (field: GroupField) => {
    if (field === 'S-INI')
      return (
        <>
          {isOn === undefined ? <Text style={[styles.unknownState, quietStyle]}>--</Text> : null}
          <Switch
            on={isOn}
            label={t(registers[field].caption)}
            onPress={() => form.togglePowerOnState()}
            testID={field}
          />
        </>
      );
    if (field !== 'S-OHP_H') return renderValueBox(field, styles.limitBox);
    return (
      <>
        {renderValueBox('S-OHP_H', styles.timeBox)}
        <Text style={textStyle}>:</Text>
        {renderValueBox('S-OHP_M', styles.timeBox)}
      </>
    );
  };

  return (
    <Page
      footer={<Button text={t('SC100020')} onPress={() => form.xiuGaiShuJuZu()} testID="submit" />}
      palette={palette}
      testID="data-group"
    >
      <Card style={[styles.groupsCard, background]}>
        <View role="radiogroup" aria-label={t('数据组')} style={styles.groups}>
          {groupNumbers.map(number => {
            const isSelected = number === form.state.dangQianShuJuZu;
            return (
              <Touch
                key={number}
                role="radio"
                on={isSelected}
                onPress={() => form.selectGroup(number)}
                style={[styles.group, isSelected && styles.selectedGroup]}
              >
                <Text
                  style={[styles.groupText, quietStyle, isSelected && styles.selectedGroupText]}
                >{`M${number}`}</Text>
              </Touch>
            );
          })}
        </View>
      </Card>
      <View style={styles.setPoints}>
        {(['V-SET', 'I-SET'] as const).map(field => (
          <View key={field} style={styles.fill}>
            <Card style={[styles.setPointCard, cardStyle]}>
              <View style={styles.setPointHeader}>
                <Badge tone={field === 'V-SET' ? 'good' : 'cool'} text={registers[field].unit} />
                <Text style={[styles.label, textStyle]}>{field}</Text>
              </View>
              {renderValueBox(field)}
            </Card>
          </View>
        ))}
      </View>
      <Card style={cardStyle}>
        <CardHeader title={keepChinese('保护参数')} palette={palette} />
        {rows
          .filter(({ field }) => field !== 'S-ETP' || !options.isClassic)
          .map(({ field, ...badge }) => (
            <View key={field} style={[styles.row, { borderTopColor: palette.line }]}>
              <Badge text={groupFieldUnit(group, field)} {...badge} />
              <Text style={[styles.label, textStyle]}>{t(registers[field].caption)}</Text>
              <View style={styles.controls}>{renderControls(field)}</View>
            </View>
          ))}
      </Card>
      <KeypadView keypad={form.keypad} />
      <BusyOverlayView busy={form.busy} notDismissible />
    </Page>
  );
});

const styles = StyleSheet.create({
  fill: { flex: 1 },
  loading: { opacity: 0.45 },
  groupsCard: { paddingHorizontal: 4, paddingVertical: 4 },
  groups: { flexDirection: 'row' },
  group: { flex: 1, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 10 },
  selectedGroup: { backgroundColor: colors.accentBackground },
  groupText: { fontSize: font.small },
  selectedGroupText: { color: colors.card, fontWeight: '700' },
  setPoints: { flexDirection: 'row', gap: gutter },
  setPointCard: { gap: 10, paddingHorizontal: 12, paddingVertical: 12 },
  setPointHeader: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  row: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  label: { flex: 1, fontSize: font.text },
  controls: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  unknownState: { marginRight: 6 },
  limitBox: { minWidth: 124 },
  timeBox: { minWidth: 56, paddingHorizontal: 8 },
});
