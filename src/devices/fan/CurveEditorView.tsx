/** The view of the editor for the fans' curve. */
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { keepChinese } from '../../shell/i18n';
import { Switch } from '../../widgets/entry/Switch';
import { Card, CardHeader, Page, Row } from '../../widgets/Page';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { StoredNumberField } from '../kit/entry/StoredNumberField';
import { pointColors } from './curve';
import { CurveDrawing } from './CurveDrawing';
import { CurveEditor } from './CurveEditor';

/**
 * `as const` keeps `field` as the literal 'temp' or 'duty', which `updatePt` and the lookup in a
 * point require.
 */
const pointFields = [
  { field: 'temp', name: keepChinese('温度'), unit: '℃' },
  { field: 'duty', name: keepChinese('占空比'), unit: '%' },
] as const;

/**
 * Shows the state of `CurveEditor` and sends edits straight back to it. Setting the second point
 * to 50 ℃ calls `updatePt(1, 'temp', 50)`, which replaces the array, so the chart gets the new
 * points. There is one card per entry of `pointColors`, and `pts[n]!` relies on `CurveEditor`
 * holding exactly four points. Switching the minimum speed off only hides its number field;
 * `minRpm` keeps its value and is there again when the switch is turned back on.
 */
const CurveEditorView = ({ screen }: { screen: CurveEditor }) => {
  const { pts, minRpmEn, minRpm } = screen.state;
  // Each text serves twice, as the visible row label and as the label of the control in that row.
  const minRpmLabels = { mode: keepChinese('最小转速模式'), duty: keepChinese('最小转速占空比') };
  return (
    <Page>
      <Card>
        <CardHeader title={keepChinese('温度 → 占空比 映射曲线')} />
        <CurveDrawing pts={pts} variant="editor" />
      </Card>
      {pointColors.map((color, n) => {
        // Counts from 1 for the user, while `updatePt` gets the index from 0. Combined with the
        // field's name, it gives each of the number fields a label of its own.
        const pointLabel = keepChinese(`控制点 ${n + 1}`);
        return (
          <Card key={color} style={styles.point}>
            <View style={styles.row}>
              <View style={[styles.badge, { backgroundColor: color }]}>
                <Text style={styles.number}>{n + 1}</Text>
              </View>
              <Text style={styles.name}>{pointLabel}</Text>
            </View>
            <View style={styles.row}>
              {pointFields.map(({ field, name, unit }) => (
                <View key={field} style={styles.half}>
                  <Text style={styles.label}>{name}</Text>
                  <StoredNumberField
                    label={`${pointLabel} ${name}`}
                    unit={unit}
                    value={pts[n]![field]}
                    format={{ negative: true }}
                    onEdit={number => screen.updatePt(n, field, number)}
                    style={styles.field}
                  />
                </View>
              ))}
            </View>
          </Card>
        );
      })}
      <Card>
        <Row
          label={minRpmLabels.mode}
          detail={keepChinese('温度低于启动温度时维持最小转速，不停转')}
          value={<Switch on={minRpmEn} label={minRpmLabels.mode} onPress={() => (screen.state.minRpmEn = !minRpmEn)} />}
          last={!minRpmEn}
        />
        {minRpmEn ? (
          <Row
            label={minRpmLabels.duty}
            value={
              <StoredNumberField
                label={minRpmLabels.duty}
                unit="%"
                value={minRpm}
                format={{}}
                onEdit={number => (screen.state.minRpm = number)}
              />
            }
            last
          />
        ) : null}
      </Card>
    </Page>
  );
};

/**
 * Joins the state class with its view; the default export is the finished screen.
 */
export default createScreen(CurveEditor, CurveEditorView);

/**
 * May stand below the component, because `styles` is read only when the component renders, after
 * the module has been evaluated.
 */
const styles = StyleSheet.create({
  point: { paddingVertical: 14, gap: 10 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  badge: { width: 26, height: 26, borderRadius: 13, alignItems: 'center', justifyContent: 'center' },
  number: { fontSize: font.small, fontWeight: '600', color: colors.card },
  name: { fontSize: font.text, fontWeight: '600' },
  half: { flex: 1, gap: 6 },
  label: { fontSize: font.small, color: colors.quiet },
  field: { width: '100%' },
});
