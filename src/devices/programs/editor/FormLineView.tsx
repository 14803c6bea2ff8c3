/** One line of the program editor. The kind of program determines which lines there are. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { joinTexts, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { ChoiceTiles } from '../../../widgets/entry/ChoiceTiles';
import { Field } from '../../../widgets/entry/Field';
import { Switch } from '../../../widgets/entry/Switch';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { SegmentedControl } from '../../../widgets/entry/SegmentedControl';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { daysFromMask, weekdayName } from '../../../widgets/wheels/week';
import { WeekButtons } from '../../../widgets/wheels/WeekButtons';
import { formatEntryCount } from '../../kit/readings/entryCounts';
import type { FormCell, FormLine } from '../kinds/ProgramKind';
import { formatTimeOfDay } from '../kinds/programTexts';
import type { NumberFieldName } from '../kinds/program';
import { NumberDraftField } from '../numbers/NumberDraftField';
import { CurveSegments } from './CurveSegments';
import type { ProgramEditor } from './ProgramEditor';
import { TimePickerModal } from './TimePickerModal';

interface LabelledControlProps {
  label: string;
  hint?: string;
  colon?: string;
  /** The control is below the label instead of next to it. */
  stacked?: boolean;
  children: ReactNode;
}

const LabelledControl = ({ label, hint, colon = '：', stacked, children }: LabelledControlProps) => (
  <View style={stacked ? styles.stack : styles.row}>
    <Text style={[styles.label, !stacked && styles.fill]}>
      {hint ? label : joinTexts(label, colon)}
      {hint ? <Text style={styles.hint}>（{hint}）</Text> : null}
      {hint ? colon : null}
    </Text>
    {children}
  </View>
);

const ProgramNumberField = observer(
  ({ screen, fieldName, wide }: { screen: ProgramEditor; fieldName: NumberFieldName; wide?: boolean }) => {
    const { label, unit } = screen.getNumberField(fieldName);
    const narrowStyle = unit && unit.length > 1 ? styles.withLongUnit : styles.box;
    return (
      <NumberDraftField
        label={label}
        unit={unit}
        draft={screen.getNumberDraft(fieldName)}
        editing={screen.editing}
        style={wide ? styles.wide : narrowStyle}
        testID={fieldName}
      />
    );
  },
);

const FormCellView = observer(
  ({
    screen,
    cell,
    ...layoutProps
  }: { screen: ProgramEditor; cell: FormCell } & Pick<LabelledControlProps, 'stacked' | 'colon'>) => {
    const { fieldName } = cell;
    if (cell.type === 'number') {
      const { label, hint } = screen.getNumberField(fieldName);
      return (
        <LabelledControl {...layoutProps} label={label} hint={hint}>
          <ProgramNumberField screen={screen} fieldName={fieldName} wide={layoutProps.stacked} />
        </LabelledControl>
      );
    }
    const on = screen.state.program[fieldName] === 1;
    return (
      <LabelledControl {...layoutProps} label={t(cell.label)}>
        <View style={styles.switch}>
          <Switch on={on} label={t(cell.label)} onPress={() => screen.updateProgram({ [fieldName]: Number(!on) })} />
        </View>
      </LabelledControl>
    );
  },
);

export const FormLineView = observer(({ screen, line }: { screen: ProgramEditor; line: FormLine }) => {
  const { state, curve } = screen;
  const { program } = state;
  const actionLabel = t('DIANYUANAI执行动作');
  switch (line.type) {
    case 'name':
      return (
        <LabelledControl stacked label={t('DIANYUANAI自定义名称')}>
          <Field
            hideLabel
            label={t('DIANYUANAI自定义名称')}
            selectTextOnFocus
            value={program.customName}
            onChangeText={customName => screen.updateProgram({ customName })}
          />
        </LabelledControl>
      );
    case 'time':
      return (
        <LabelledControl label={t(line.label)}>
          <ValueBox
            label={t(line.label)}
            value={formatTimeOfDay(program[line.fieldName], line.withSeconds)}
            onPress={() => screen.openTimePicker(line.fieldName)}
            style={styles.box}
            testID={line.fieldName}
          />
          {state.timePickerField === line.fieldName ? (
            <TimePickerModal
              initialTimestamp={(program[line.fieldName] ?? 0) * 1000}
              withSeconds={line.withSeconds}
              onTimeSelected={timestamp => screen.updateProgram({ [line.fieldName]: timestamp / 1000 })}
              onClose={() => (state.timePickerField = undefined)}
            />
          ) : null}
        </LabelledControl>
      );
    case 'week':
      return (
        <LabelledControl stacked label={t('DIANYUANAI重复模式')}>
          <WeekButtons
            days={daysFromMask(program.weekMask)}
            getDayName={weekdayName}
            onToggle={day => screen.toggleDay(day)}
          />
        </LabelledControl>
      );
    case 'range':
      return (
        <LabelledControl stacked label={actionLabel}>
          <View style={styles.range}>
            <View style={[styles.row, styles.ends]}>
              <View style={styles.fill}>
                <ProgramNumberField screen={screen} fieldName="startIndex" wide />
              </View>
              <Text>~</Text>
              <View style={styles.fill}>
                <ProgramNumberField screen={screen} fieldName="endIndex" wide />
              </View>
            </View>
            <Button
              text={`${t('DIANYUANAI序列动作')} (${formatEntryCount(screen.units.state.count)})`}
              tone="quiet"
              onPress={() => screen.openActionTable()}
              style={styles.actions}
            />
          </View>
        </LabelledControl>
      );
    case 'choice':
      return (
        <LabelledControl stacked label={actionLabel}>
          <SegmentedControl
            label={actionLabel}
            choices={line.choices.map((key, value) => ({ label: t(key), value }))}
            selected={program[line.fieldName] ? 1 : 0}
            onChoice={value => screen.changeChoice(line.fieldName, value, line.roundedFields)}
          />
        </LabelledControl>
      );
    case 'tiles':
      return (
        <View style={styles.stack}>
          {line.durationField ? (
            <FormCellView screen={screen} cell={{ type: 'number', fieldName: line.durationField }} colon=":" />
          ) : (
            <Text style={styles.label}>{actionLabel}：</Text>
          )}
          <ChoiceTiles
            label={line.durationField ? screen.getNumberField(line.durationField).label : actionLabel}
            choices={[
              { label: t('SHEBEICAOZUO关闭'), value: 0, icon: 'power', color: colors.quiet },
              { label: t('SHEBEICAOZUO打开'), value: 1, icon: 'power', color: colors.good },
            ]}
            selected={program[line.fieldName] ? 1 : 0}
            onChoice={value => screen.updateProgram({ [line.fieldName]: value })}
          />
        </View>
      );
    case 'pair':
      return (
        <View style={styles.pair}>
          {line.cells.map(cell => (
            <View key={cell.fieldName} style={styles.fill}>
              <FormCellView screen={screen} cell={cell} stacked />
            </View>
          ))}
        </View>
      );
    case 'segments':
      return curve ? (
        <LabelledControl stacked label={t('WENDUAI曲线段配置')} colon=": ">
          <CurveSegments screen={screen} curve={curve} />
        </LabelledControl>
      ) : null;
    default:
      return <FormCellView screen={screen} cell={line} />;
  }
});

const styles = StyleSheet.create({
  fill: { flex: 1 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  stack: { gap: 10 },
  pair: { flexDirection: 'row', alignItems: 'flex-end', gap: 12 },
  label: { fontSize: font.text },
  hint: { fontSize: font.small, color: colors.bad },
  box: { width: 116 },
  withLongUnit: { width: 136 },
  wide: { width: '100%', minWidth: 0 },
  switch: { height: 38, justifyContent: 'center', alignItems: 'flex-start' },
  range: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 10 },
  ends: { flexGrow: 1, flexBasis: 116, gap: 6 },
  actions: { flexGrow: 1, height: 38, paddingHorizontal: 10 },
});
