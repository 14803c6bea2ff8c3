/** The view of `HeatCoolThermostat`. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Card, Page, Row } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { HistoryCard } from '../../kit/history/HistoryCard';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { LoadingOverlay } from '../link/LoadingOverlay';
import { WhileOnline } from '../../kit/page/OfflineView';
import { RelayButton } from '../../kit/page/RelayButton';
import { SwitchRow } from '../../kit/page/SwitchRow';
import { twoRelayWorkState } from '../../kit/readings/workStates';
import type { ValueName } from '../controls/Values';
import { AutoPanel, WorkStateIndicator } from '../panels/AutoPanel';
import { CalibrationDialog } from '../panels/dialogs';
import { CalibrateButton, ModeHeader, Reading } from '../panels/Reading';
import { ThresholdCard } from '../panels/ThresholdCard';
import { KeyboardInput } from '../panels/KeyboardInput';
import { HeatCoolThermostat } from './HeatCoolThermostat';

const relays = {
  hot_relay: { text: 'INDEXWENDU01加热', icon: 'heat' },
  cold_relay: { text: 'INDEXWENDU01制冷', icon: 'cool' },
} as const;

const TwoRelayPanel = observer(({ screen: { link, switches, calibration } }: { screen: HeatCoolThermostat }) => {
  const renderButton = (relay: keyof typeof relays) => (
    <RelayButton
      small
      drivenDevice={{ ...relays[relay], text: t(relays[relay].text) }}
      on={switches.isOn(relay)}
      onPress={() => switches.toggleRelay(relay)}
    />
  );
  return (
    <Card>
      <ModeHeader link={link} mode="M" switches={switches} />
      <View style={styles.columns}>
        {renderButton('hot_relay')}
        <View style={styles.reading}>
          <Reading link={link} small />
          <View style={styles.offset}>
            <Text style={styles.caption}>{t('SC1000253')}</Text>
            <CalibrateButton calibration={calibration} />
          </View>
        </View>
        {renderButton('cold_relay')}
      </View>
    </Card>
  );
});

const Controls = observer(({ screen }: { screen: HeatCoolThermostat }) => {
  const { link, switches, values, fields, calibration } = screen;
  const { status } = link.state;
  const panelProps = {
    link,
    switches,
    values,
    renderInput: (name: ValueName) => <KeyboardInput fields={fields} name={name} />,
  };
  return (
    <>
      {status?.mode === 'A' ? (
        <AutoPanel
          {...panelProps}
          calibration={calibration}
          workState={<WorkStateIndicator workState={twoRelayWorkState(status.relay)} />}
        >
          <Row label={t('WENDU功率')} value={`${status.wattage ?? '---'} W`} testID="power" />
        </AutoPanel>
      ) : null}
      {status?.mode === 'M' ? <TwoRelayPanel screen={screen} /> : null}
      <ThresholdCard {...panelProps}>
        <SwitchRow
          last
          label={t('INDEXWENDU01指示灯')}
          on={switches.isOn('led')}
          onSwitch={() => switches.toggleSwitch('led')}
          testID="led"
        />
      </ThresholdCard>
      <HistoryCard window={screen.history.window} title={t('INDEXWENDU01趋势')} />
    </>
  );
});

const HeatCoolThermostatView = ({ screen }: { screen: HeatCoolThermostat }) => (
  <Page>
    <WhileOnline isOnline={screen.link.state.zaiXian}>
      <Controls screen={screen} />
    </WhileOnline>
    <CalibrationDialog calibration={screen.calibration} />
    <BusyOverlayView busy={screen.link.busy} />
    <LoadingOverlay loading={screen.link.loading} />
  </Page>
);

const styles = StyleSheet.create({
  reading: { flex: 1, alignItems: 'center', gap: 2 },
  offset: { maxWidth: '88%', flexDirection: 'row', alignItems: 'center', gap: 8 },
  caption: { flexShrink: 1, textAlign: 'right', fontSize: font.small, color: colors.quiet },
  columns: { flexDirection: 'row', alignItems: 'center', marginHorizontal: -10, paddingTop: 4, paddingBottom: 16 },
});

export default createScreen(HeatCoolThermostat, HeatCoolThermostatView);
