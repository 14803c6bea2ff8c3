/** The panel on the screen of a first- or second-generation power supply, with its dialogs. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { clamp } from '../../../shell/clamp';
import { t } from '../../../shell/i18n';
import { VoltAmpChart } from '../../../widgets/charts/live/VoltAmpChart';
import { SliderDialog } from '../../../widgets/overlay/valueDialogs';
import { Card } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { ArcProgressCard } from '../../kit/page/ArcProgressCard';
import { TileGrid } from '../../kit/page/TileGrid';
import { formatChartCurrent, formatVoltage } from '../../kit/readings/formats';
import { registers, formatRegister, smallPercent } from '../../kit/readings/registers';
import { BaudRateDialog } from '../../kit/settings/BaudRateDialog';
import { ReadingRows, StatusRow, TileRow } from './CellRows';
import { formatWithUnit } from './cells';
import { BusSettingsFields, Limits } from './Limits';
import { sliders, type SupplyScreen } from './SupplyScreen';

interface Props {
  screen: SupplyScreen;
}

export const SupplyPanel = ({ screen }: Props) => (
  <View style={styles.panel}>
    <Chart screen={screen} />
    <Gauges screen={screen} />
    <SetPoints screen={screen} />
    <StatusRow screen={screen} />
    <TileRow screen={screen} />
    <ReadingRows screen={screen} />
    <Limits screen={screen} />
    <BusSettingsFields screen={screen} />
    <TileGrid
      columns={2}
      tiles={[
        { icon: 'share', label: t('SC1000332'), onPress: () => screen.openShareList() },
        { icon: 'dataGroup', label: t('SC1000334'), onPress: () => screen.openDataGroups() },
      ]}
    />
    <Dialogs screen={screen} />
    <BusyOverlayView busy={screen.busy} notDismissible />
  </View>
);

const formats = { voltage: formatVoltage, current: formatChartCurrent };

const Chart = observer(({ screen }: Props) => {
  const { recording } = screen;
  const { trace, visibleLines } = recording.state;
  return (
    <Card style={styles.chart}>
      <VoltAmpChart
        trace={trace}
        formats={formats}
        showVoltage={visibleLines.voltage}
        showCurrent={visibleLines.current}
        onToggleVoltage={() => recording.toggleLine('voltage')}
        onToggleCurrent={() => recording.toggleLine('current')}
        daoChuShuJu={() => void screen.daoChuShuJu()}
      />
    </Card>
  );
});

/**
 * Each gauge shows a reading in percent of the limit at which the supply turns its output off. A tap edits this limit.
 */
const gauges = [
  { name: 'voltage', limit: 'S-OVP', label: 'SC1000315', color: colors.good },
  { name: 'current', limit: 'S-OCP', label: 'SC1000316', color: colors.cool },
  { name: 'power', limit: 'S-OPP', label: 'SC1000317', color: colors.violet },
] as const;

const Gauges = observer(({ screen }: Props) => {
  const { supply } = screen.state;
  return (
    <Card style={styles.gauges}>
      {gauges.map(({ name, limit, label, color }) => (
        <Touch key={name} onPress={() => screen.editRegister(limit)} style={styles.gauge} testID={name}>
          <ArcProgressCard
            percent={smallPercent(supply, name, limit)}
            labelText={t(label)}
            valueText={formatWithUnit(supply, name)}
            ringActiveColor={color}
          />
        </Touch>
      ))}
    </Card>
  );
});

const SetPoints = observer(({ screen }: Props) => {
  const points = [
    ['V-SET', formatRegister(screen.state.supply, 'V-SET'), colors.good],
    ['I-SET', screen.currentSetpointText, colors.cool],
  ] as const;
  return (
    <View style={styles.points}>
      {points.map(([name, text, color]) => (
        <Touch key={name} onPress={() => screen.editRegister(name)} style={styles.point} testID={name}>
          <Text style={styles.caption}>{t(registers[name].caption)}</Text>
          <Text numberOfLines={1} style={[styles.pointValue, { color }]}>
            {text}
          </Text>
        </Touch>
      ))}
    </View>
  );
});

const Dialogs = observer(({ screen }: Props) => {
  const { state, sliderValue } = screen;
  const slider = state.slider && sliders[state.slider];
  return (
    <>
      {slider ? (
        <SliderDialog
          visible
          title={t(slider.title)}
          button={t('SC1000320')}
          value={clamp(sliderValue ?? 0, 0, slider.max)}
          valueText={slider.formatValue(String(sliderValue ?? '--'))}
          max={slider.max}
          onChange={value => screen.moveSlider(value)}
          onConfirm={() => screen.confirmSlider()}
          onClose={() => (state.slider = undefined)}
        />
      ) : null}
      <BaudRateDialog
        visible={state.selectBoTeLvVisable}
        rates={screen.baudRates}
        rate={state.boTeLv}
        onChoice={rate => screen.selectBaudRate(rate)}
        onClose={() => (state.selectBoTeLvVisable = false)}
      />
    </>
  );
});

const styles = StyleSheet.create({
  panel: { gap: 10 },
  chart: { paddingHorizontal: 0, paddingBottom: 4 },
  gauges: { flexDirection: 'row', paddingHorizontal: 2 },
  gauge: { flex: 1, paddingVertical: 14 },
  points: { flexDirection: 'row', gap: 8 },
  point: { flex: 1, gap: 6, padding: 12, borderRadius: radius.card, backgroundColor: colors.card },
  caption: { color: colors.quiet, fontSize: font.small },
  pointValue: {
    paddingVertical: 6,
    borderRadius: 10,
    overflow: 'hidden',
    backgroundColor: colors.page,
    fontSize: font.large,
    fontWeight: '700',
    fontVariant: ['tabular-nums'],
    textAlign: 'center',
  },
});
