/** The sheet with the batch panel, its pickers and its keypad. */
import { observer } from 'mobx-react-lite';
import { ScrollView, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { Sheet } from '../../../widgets/overlay/Sheet';
import { Row } from '../../../widgets/Page';
import { SegmentedControl } from '../../../widgets/entry/SegmentedControl';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { KeypadView } from '../../kit/entry/KeypadView';
import { PickerSheet } from '../choice/PickerSheet';
import { SlaveChips, SlavePicker } from '../choice/SlaveChips';
import { PowerIcons } from '../PowerIcons';
import type { BatchControlPanel } from './BatchControlPanel';
import type { BatchButton, BatchRow, HighlightStyle } from './batchRows';

interface Props {
  panel: BatchControlPanel;
}

export const BatchControlView = observer(({ panel }: Props) => (
  <>
    <Sheet visible={panel.state.visible} title={t('批量控制')} onClose={() => panel.closePanel()}>
      <PanelBody panel={panel} />
    </Sheet>
    <SlavePicker choice={panel.choice} translate={t} />
    <OptionPicker panel={panel} />
    <KeypadView keypad={panel.keypad} />
  </>
));

/** The chips are outside the scroll area, so that the user always sees which slaves get the commands. */
const PanelBody = observer(({ panel }: Props) => {
  const { state, rows } = panel;
  const renderRow = (row: BatchRow) => <BatchRowView key={row.label} panel={panel} row={row} />;
  return (
    <>
      <SlaveChips choice={panel.choice} translate={t} showsChosenName />
      <ScrollView style={styles.body} testID="batch">
        {rows.common.map(renderRow)}
        <Touch expanded={state.advOpen} onPress={() => (state.advOpen = !state.advOpen)} style={styles.more}>
          <Text style={styles.moreText}>{t('更多参数')}</Text>
          <View style={state.advOpen && styles.rotated}>
            <PowerIcons.ChevronDown size={18} color={colors.quiet} />
          </View>
        </Touch>
        {state.advOpen ? rows.advanced.map(renderRow) : null}
      </ScrollView>
    </>
  );
});

const BatchRowView = observer(({ panel, row }: Props & { row: BatchRow }) =>
  row.kind === 'title' ? (
    <Text role="heading" style={styles.title}>
      {row.label}
    </Text>
  ) : (
    <Row label={row.label} value={renderControl(panel, row)} />
  ),
);

function renderControl(panel: BatchControlPanel, row: Exclude<BatchRow, { kind: 'title' }>) {
  if (row.kind === 'number')
    return (
      <ValueBox
        label={row.label}
        value={panel.formatValue(row)}
        unit={panel.getUnit(row)}
        onPress={() => panel.editNumber(row)}
        style={styles.box}
        testID={row.key}
      />
    );
  if (row.kind === 'select')
    return (
      <Touch
        label={`${row.label} ${panel.getSelectedLabel(row)}`}
        onPress={() => (panel.state.openedSelect = row)}
        style={[styles.button, styles.select]}
        testID={row.key}
      >
        <Text>{panel.getSelectedLabel(row)}</Text>
        <PowerIcons.ChevronDown color={colors.quiet} />
      </Touch>
    );
  if (row.kind === 'switch')
    return (
      <View style={styles.segments}>
        <SegmentedControl
          label={row.label}
          choices={row.buttons.map(button => ({ label: button.label, value: button }))}
          selected={row.buttons.find(button => panel.isHighlighted(button))}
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

const createFilledStyle = (color: string) => ({
  buttonStyle: { backgroundColor: color, borderColor: color },
  textColor: colors.card,
});
const highlightStyles: Record<HighlightStyle, { buttonStyle: object; textColor: string }> = {
  on: createFilledStyle(colors.accentBackground),
  off: { buttonStyle: { backgroundColor: colors.line, borderColor: colors.faint }, textColor: colors.text },
  green: createFilledStyle(colors.good),
  red: createFilledStyle(colors.bad),
};

const SegButton = observer(({ panel, button, narrow }: Props & { button: BatchButton; narrow: boolean }) => {
  const highlight = panel.isHighlighted(button) ? highlightStyles[button.highlight] : undefined;
  return (
    <Touch
      role="checkbox"
      on={highlight !== undefined}
      onPress={() => panel.toggleSeg(button)}
      hitSlop={3}
      style={[styles.button, narrow && styles.narrow, highlight?.buttonStyle]}
    >
      <Text style={[styles.buttonText, highlight && { color: highlight.textColor }]}>{button.label}</Text>
    </Touch>
  );
});

const OptionPicker = observer(({ panel }: Props) => {
  const { openedSelect } = panel.state;
  if (!openedSelect) return null;
  const rows = openedSelect.options.map(({ label }, index) => ({
    label,
    selected: panel.isOptionSelected(openedSelect, index),
    onSelect: () => panel.setSelect(openedSelect, index),
  }));
  return <PickerSheet title={t('选择选项')} rows={rows} onClose={() => (panel.state.openedSelect = undefined)} />;
});

const styles = StyleSheet.create({
  body: { marginTop: 6 },
  title: { marginTop: 14, marginBottom: 2, color: colors.quiet, fontSize: font.small, fontWeight: '600' },
  box: { minWidth: 146 },
  segments: { width: '74%', marginVertical: 4 },
  buttons: { flexDirection: 'row', gap: 6 },
  button: {
    minWidth: 70,
    height: 38,
    paddingHorizontal: 8,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
    borderWidth: 1,
    borderColor: colors.border,
  },
  narrow: { minWidth: 48, paddingHorizontal: 6 },
  buttonText: { fontSize: font.small, fontWeight: '600', color: colors.quiet },
  select: { minWidth: 146, flexDirection: 'row', justifyContent: 'space-between', gap: 4, paddingLeft: 12 },
  more: { height: 48, flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 4 },
  moreText: { color: colors.quiet },
  rotated: { transform: [{ rotate: '180deg' }] },
});
