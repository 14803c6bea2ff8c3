/** Draws the batch panel as a sheet, and above it its pickers and its keypad. */
import { observer } from 'mobx-react-lite';
import { ScrollView, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { Sheet } from '../../../widgets/overlay/Sheet';
import { Row } from '../../../widgets/Page';
import { Segments } from '../../../widgets/entry/Segments';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { KeypadView } from '../../kit/entry/KeypadView';
import { PickerSheet } from '../choice/PickerSheet';
import { SlaveChips, SlavePicker } from '../choice/SlaveChips';
import { PowerIcons } from '../PowerIcons';
import type { BatchControlPanel } from './BatchControlPanel';
import type { BatchButton, BatchRow, Kind } from './batchRows';

interface Props {
  panel: BatchControlPanel;
}

export const BatchControlView = observer(({ panel }: Props) => (
  <>
    <Sheet visible={panel.state.visible} title={t('批量控制')} onClose={() => panel.closePanel()}>
      <Body panel={panel} />
    </Sheet>
    <SlavePicker choice={panel.choice} word={t} />
    <OptionPicker panel={panel} />
    <KeypadView keypad={panel.keypad} />
  </>
));

/** The chips stay in sight: whom a tap reaches must never have scrolled away. */
const Body = observer(({ panel }: Props) => {
  const { state, rows } = panel;
  const line = (row: BatchRow) => <Line key={row.label} panel={panel} row={row} />;
  return (
    <>
      <SlaveChips choice={panel.choice} word={t} namesChosen />
      <ScrollView style={styles.body} testID="batch">
        {rows.common.map(line)}
        <Touch open={state.advOpen} onPress={() => (state.advOpen = !state.advOpen)} style={styles.more}>
          <Text style={styles.moreText}>{t('更多参数')}</Text>
          <View style={state.advOpen && styles.turned}>
            <PowerIcons.ChevronDown size={18} color={colors.quiet} />
          </View>
        </Touch>
        {state.advOpen ? rows.advanced.map(line) : null}
      </ScrollView>
    </>
  );
});

const Line = observer(({ panel, row }: Props & { row: BatchRow }) =>
  row.is === 'title' ? (
    <Text role="heading" style={styles.title}>
      {row.label}
    </Text>
  ) : (
    <Row label={row.label} value={control(panel, row)} />
  ),
);

function control(panel: BatchControlPanel, row: Exclude<BatchRow, { is: 'title' }>) {
  if (row.is === 'number')
    return (
      <ValueBox
        label={row.label}
        value={panel.valueOf(row)}
        unit={panel.unitOf(row)}
        onPress={() => panel.edit(row)}
        style={styles.box}
        testID={row.key}
      />
    );
  if (row.is === 'select')
    return (
      <Touch
        label={`${row.label} ${panel.selected(row)}`}
        onPress={() => (panel.state.selecting = row)}
        style={[styles.button, styles.select]}
        testID={row.key}
      >
        <Text style={!panel.isChosen(row) && styles.notChosen}>{panel.selected(row)}</Text>
        <PowerIcons.ChevronDown color={colors.quiet} />
      </Touch>
    );
  if (row.is === 'switch')
    return (
      <View style={styles.halves}>
        <Segments
          label={row.label}
          choices={row.buttons.map(button => ({ label: button.label, value: button }))}
          marked={row.buttons.find(button => panel.isLit(button))}
          onChoice={button => panel.toggleSeg(button)}
        />
      </View>
    );
  return (
    <View role="group" aria-label={row.label} style={styles.buttons}>
      {row.buttons.map(button => (
        <SegButton key={button.label} panel={panel} button={button} narrow={row.buttons.length > 2} />
      ))}
    </View>
  );
}

const filled = (color: string) => ({ ground: { backgroundColor: color, borderColor: color }, ink: colors.card });
const litLooks: Record<Kind, { ground: object; ink: string }> = {
  on: filled(colors.accentGround),
  off: { ground: { backgroundColor: colors.line, borderColor: colors.faint }, ink: colors.text },
  green: filled(colors.good),
  red: filled(colors.bad),
};

const SegButton = observer(({ panel, button, narrow }: Props & { button: BatchButton; narrow: boolean }) => {
  const lit = panel.isLit(button) ? litLooks[button.kind] : undefined;
  return (
    <Touch
      role="checkbox"
      on={lit !== undefined}
      onPress={() => panel.toggleSeg(button)}
      reach={3}
      style={[styles.button, narrow && styles.narrow, lit?.ground]}
    >
      <Text style={[styles.buttonText, lit && { color: lit.ink }]}>{button.label}</Text>
    </Touch>
  );
});

const OptionPicker = observer(({ panel }: Props) => {
  const { selecting } = panel.state;
  if (!selecting) return null;
  const rows = selecting.options.map(({ label }, place) => ({
    label,
    marked: panel.isTicked(selecting, place),
    pick: () => panel.setSelect(selecting, place),
  }));
  return <PickerSheet title={t('选择选项')} rows={rows} onClose={() => (panel.state.selecting = undefined)} />;
});

const styles = StyleSheet.create({
  body: { marginTop: 6 },
  title: { marginTop: 14, marginBottom: 2, color: colors.quiet, fontSize: font.small, fontWeight: '600' },
  box: { minWidth: 146 },
  halves: { width: '74%', marginVertical: 4 },
  buttons: { flexDirection: 'row', gap: 6 },
  button: {
    minWidth: 70,
    height: 38,
    paddingHorizontal: 8,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
    borderWidth: 1,
    borderColor: colors.rim,
  },
  narrow: { minWidth: 48, paddingHorizontal: 6 },
  buttonText: { fontSize: font.small, fontWeight: '600', color: colors.quiet },
  select: { minWidth: 146, flexDirection: 'row', justifyContent: 'space-between', gap: 4, paddingLeft: 12 },
  notChosen: { opacity: 0.45 },
  more: { height: 48, flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 4 },
  moreText: { color: colors.quiet },
  turned: { transform: [{ rotate: '180deg' }] },
});
