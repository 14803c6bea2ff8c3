/** What the page of a thermostat with two relays shows. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { Card, Page, Row } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { HistoryCard } from '../../kit/history/HistoryCard';
import { BusyCover } from '../../kit/line/BusyCover';
import { LoadingCover } from '../line/LoadingCover';
import { WhileOnline } from '../../kit/page/OfflineView';
import { RelayButton } from '../../kit/page/RelayButton';
import { SwitchRow } from '../../kit/page/SwitchRow';
import { twoRelaysWork } from '../../kit/readings/workStates';
import type { ValueName } from '../controls/Values';
import { AutoPanel, WorkMark } from '../panels/AutoPanel';
import { CalibrationDialog } from '../panels/dialogs';
import { CalibrateButton, ModeHead, Reading } from '../panels/Reading';
import { ThresholdCard } from '../panels/ThresholdCard';
import { TypedValue } from '../panels/TypedValue';
import { IndexWenDu03 } from './HeatCool';

const relays = {
  hot_relay: { text: 'INDEXWENDU01加热', picture: 'heat' },
  cold_relay: { text: 'INDEXWENDU01制冷', picture: 'cool' },
} as const;

const TwoRelays = observer(({ screen: { line, switches, calibration } }: { screen: IndexWenDu03 }) => {
  const button = (relay: keyof typeof relays) => (
    <RelayButton
      small
      drives={{ ...relays[relay], text: t(relays[relay].text) }}
      on={switches.isOn(relay)}
      onPress={() => switches.switchRelay(relay)}
    />
  );
  return (
    <Card>
      <ModeHead line={line} mode="M" switches={switches} />
      <View style={styles.columns}>
        {button('hot_relay')}
        <View style={styles.reading}>
          <Reading line={line} small />
          <View style={styles.offset}>
            <Text style={styles.caption}>{t('SC1000253')}</Text>
            <CalibrateButton calibration={calibration} />
          </View>
        </View>
        {button('cold_relay')}
      </View>
    </Card>
  );
});

const Controls = observer(({ screen }: { screen: IndexWenDu03 }) => {
  const { line, switches, values, fields, calibration } = screen;
  const { status } = line.state;
  const parts = { line, switches, values, box: (name: ValueName) => <TypedValue fields={fields} name={name} /> };
  return (
    <>
      {status?.mode === 'A' ? (
        <AutoPanel {...parts} calibration={calibration} work={<WorkMark work={twoRelaysWork(status.relay)} />}>
          <Row label={t('WENDU功率')} value={`${status.wattage ?? '---'} W`} testID="power" />
        </AutoPanel>
      ) : null}
      {status?.mode === 'M' ? <TwoRelays screen={screen} /> : null}
      <ThresholdCard {...parts}>
        <SwitchRow
          last
          label={t('INDEXWENDU01指示灯')}
          on={switches.isOn('led')}
          onSwitch={() => switches.flip('led')}
          testID="led"
        />
      </ThresholdCard>
      <HistoryCard window={screen.history.window} title={t('INDEXWENDU01趋势')} />
    </>
  );
});

const HeatCoolView = ({ screen }: { screen: IndexWenDu03 }) => (
  <Page>
    <WhileOnline online={screen.line.state.zaiXian}>
      <Controls screen={screen} />
    </WhileOnline>
    <CalibrationDialog calibration={screen.calibration} />
    <BusyCover busy={screen.line.busy} />
    <LoadingCover loading={screen.line.loading} />
  </Page>
);

const styles = StyleSheet.create({
  reading: { flex: 1, alignItems: 'center', gap: 2 },
  offset: { maxWidth: '88%', flexDirection: 'row', alignItems: 'center', gap: 8 },
  caption: { flexShrink: 1, textAlign: 'right', fontSize: font.small, color: colors.quiet },
  columns: { flexDirection: 'row', alignItems: 'center', marginHorizontal: -10, paddingTop: 4, paddingBottom: 16 },
});

export default asScreen(IndexWenDu03, HeatCoolView);
