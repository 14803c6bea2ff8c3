/** Draws each sort of line that a kind's form may name. */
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
import { formatCount } from '../../kit/readings/counts';
import type { FormCell, FormLine } from '../kinds/ProgramKind';
import { formatTimeOfDay } from '../kinds/programTexts';
import type { NumberSlot } from '../kinds/program';
import { EntryField } from '../numbers/EntryField';
import { CurveSegments } from './CurveSegments';
import type { ProgramEditor } from './ProgramEditor';
import { TimePickerModal } from './TimePickerModal';

interface LabelledProps {
  label: string;
  hint?: string;
  colon?: string;
  /** The control stands below the label, not beside it. */
  stacked?: boolean;
  children: ReactNode;
}

const Labelled = ({ label, hint, colon = '：', stacked, children }: LabelledProps) => (
  <View style={stacked ? styles.stack : styles.row}>
    <Text style={[styles.label, !stacked && styles.fill]}>
      {hint ? label : joinTexts(label, colon)}
      {hint ? <Text style={styles.hint}>（{hint}）</Text> : null}
      {hint ? colon : null}
    </Text>
    {children}
  </View>
);

const NumberEntry = observer(({ screen, slot, wide }: { screen: ProgramEditor; slot: NumberSlot; wide?: boolean }) => {
  const { label, unit } = screen.field(slot);
  return (
    <EntryField
      label={label}
      unit={unit}
      entry={screen.entry(slot)}
      editing={screen.editing}
      style={wide ? styles.wide : unit && unit.length > 1 ? styles.worded : styles.box}
      testID={slot}
    />
  );
});

const Cell = observer(
  ({ screen, cell, ...look }: { screen: ProgramEditor; cell: FormCell } & Pick<LabelledProps, 'stacked' | 'colon'>) => {
    const { slot } = cell;
    if (cell.type === 'number') {
      const { label, hint } = screen.field(slot);
      return (
        <Labelled {...look} label={label} hint={hint}>
          <NumberEntry screen={screen} slot={slot} wide={look.stacked} />
        </Labelled>
      );
    }
    const on = screen.state.program[slot] === 1;
    return (
      <Labelled {...look} label={t(cell.label)}>
        <View style={styles.switch}>
          <Switch on={on} label={t(cell.label)} onPress={() => screen.change({ [slot]: Number(!on) })} />
        </View>
      </Labelled>
    );
  },
);

export const FormLineView = observer(({ screen, line }: { screen: ProgramEditor; line: FormLine }) => {
  const { state, curve } = screen;
  const { program } = state;
  const action = t('DIANYUANAI执行动作');
  switch (line.type) {
    case 'name':
      return (
        <Labelled stacked label={t('DIANYUANAI自定义名称')}>
          <Field
            hideLabel
            label={t('DIANYUANAI自定义名称')}
            selectTextOnFocus
            value={program.customName}
            onChangeText={customName => screen.change({ customName })}
          />
        </Labelled>
      );
    case 'time':
      return (
        <Labelled label={t(line.label)}>
          <ValueBox
            label={t(line.label)}
            value={formatTimeOfDay(program[line.slot], line.withSeconds)}
            onPress={() => screen.openTimePicker(line.slot)}
            style={styles.box}
            testID={line.slot}
          />
          {state.picker === line.slot ? (
            <TimePickerModal
              initialTimestamp={(program[line.slot] ?? 0) * 1000}
              withSeconds={line.withSeconds}
              onTimeSelected={timestamp => screen.change({ [line.slot]: timestamp / 1000 })}
              onClose={() => (state.picker = undefined)}
            />
          ) : null}
        </Labelled>
      );
    case 'week':
      return (
        <Labelled stacked label={t('DIANYUANAI重复模式')}>
          <WeekButtons
            days={daysFromMask(program.weekMask)}
            getDayName={weekdayName}
            onToggle={day => screen.toggleDay(day)}
          />
        </Labelled>
      );
    case 'range':
      return (
        <Labelled stacked label={action}>
          <View style={styles.range}>
            <View style={[styles.row, styles.ends]}>
              <View style={styles.fill}>
                <NumberEntry screen={screen} slot="startIndex" wide />
              </View>
              <Text>~</Text>
              <View style={styles.fill}>
                <NumberEntry screen={screen} slot="endIndex" wide />
              </View>
            </View>
            <Button
              text={`${t('DIANYUANAI序列动作')} (${formatCount(screen.units.state.count)})`}
              tone="quiet"
              onPress={() => screen.openActions()}
              style={styles.actions}
            />
          </View>
        </Labelled>
      );
    case 'choice':
      return (
        <Labelled stacked label={action}>
          <SegmentedControl
            label={action}
            choices={line.choices.map((key, value) => ({ label: t(key), value }))}
            selected={program[line.slot] ? 1 : 0}
            onChoice={value => screen.changeChoice(line.slot, value, line.roundedSlots)}
          />
        </Labelled>
      );
    case 'tiles':
      return (
        <View style={styles.stack}>
          {line.durationSlot ? (
            <Cell screen={screen} cell={{ type: 'number', slot: line.durationSlot }} colon=":" />
          ) : (
            <Text style={styles.label}>{action}：</Text>
          )}
          <ChoiceTiles
            label={line.durationSlot ? screen.field(line.durationSlot).label : action}
            choices={[
              { label: t('SHEBEICAOZUO关闭'), value: 0, icon: 'power', color: colors.quiet },
              { label: t('SHEBEICAOZUO打开'), value: 1, icon: 'power', color: colors.good },
            ]}
            selected={program[line.slot] ? 1 : 0}
            onChoice={value => screen.change({ [line.slot]: value })}
          />
        </View>
      );
    case 'pair':
      return (
        <View style={styles.pair}>
          {line.cells.map(cell => (
            <View key={cell.slot} style={styles.fill}>
              <Cell screen={screen} cell={cell} stacked />
            </View>
          ))}
        </View>
      );
    case 'segments':
      return curve ? (
        <Labelled stacked label={t('WENDUAI曲线段配置')} colon=": ">
          <CurveSegments screen={screen} curve={curve} />
        </Labelled>
      ) : null;
    default:
      return <Cell screen={screen} cell={line} />;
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
  worded: { width: 136 },
  wide: { width: '100%', minWidth: 0 },
  switch: { height: 38, justifyContent: 'center', alignItems: 'flex-start' },
  range: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 10 },
  ends: { flexGrow: 1, flexBasis: 116, gap: 6 },
  actions: { flexGrow: 1, height: 38, paddingHorizontal: 10 },
});
