/** What the page of a thermostat with a record of its runs shows. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { chinese } from '../../../shell/i18n';
import { TrendChart } from '../../../widgets/charts/TrendChart';
import { Card } from '../../../widgets/Page';
import { RelayInching } from '../../kit/entry/RelayInching';
import { HistoryCard } from '../../kit/history/HistoryCard';
import { BusyCover } from '../../kit/line/BusyCover';
import { LoadingCover } from '../line/LoadingCover';
import { BigReading } from '../../kit/page/BigReading';
import { Fact } from '../../kit/page/Fact';
import { WhileOnline } from '../../kit/page/OfflineView';
import type { ValueName } from '../controls/Values';
import type { ThermostatStatus } from '../line/status';
import { AutoPanel } from '../panels/AutoPanel';
import { CalibrationDialog, PowerOnPicker } from '../panels/dialogs';
import { ManualPanel } from '../panels/ManualPanel';
import { StopTimerCard } from '../panels/timerTiles';
import { TypedValue } from '../panels/TypedValue';
import { runtimeOf } from './durations';
import { IndexWenDu04 } from './RelayThermostat';
import { TimelinePage } from './Timeline';

const sensorWords = [chinese('正常'), chinese('传感器异常'), chinese('高温报警')];

/** Always in ℃, whatever unit the device names. */
const InfoPanel = observer(({ status }: { status: ThermostatStatus | undefined }) => {
  const { reading = '--', setPoint, fluctuation = '--', period = '--', runSeconds, alarmSeconds } = status?.panel ?? {};
  return (
    <>
      <Card style={styles.facts}>
        <Fact style={styles.fact} name={chinese('本次开机')} value={runtimeOf(runSeconds)} />
        <Fact style={styles.fact} name={chinese('报警')} value={runtimeOf(alarmSeconds)} />
      </Card>
      <Card style={styles.facts}>
        <View style={styles.reading}>
          <BigReading value={reading} unit="℃" testID="panel-reading" />
        </View>
        <Fact
          style={styles.fact}
          name={chinese('设定值:')}
          value={setPoint === undefined ? '--' : Number(setPoint) <= 0 ? '---' : `${setPoint}℃`}
        />
        <Fact style={styles.fact} name={chinese('状态:')} value={sensorWords[status?.sensor ?? NaN] ?? '--'} />
        <Fact style={styles.fact} name={chinese('波动值:')} value={`${fluctuation}℃`} />
        <Fact style={styles.fact} name={chinese('时间段:')} value={chinese(`${period}分钟`)} />
      </Card>
    </>
  );
});

const Controls = observer(({ screen }: { screen: IndexWenDu04 }) => {
  const { line, switches, values, fields, calibration, inching, timers } = screen;
  const { status } = line.state;
  const box = (name: ValueName) => <TypedValue fields={fields} name={name} />;
  return (
    <>
      {status?.mode === 'A' ? <AutoPanel {...{ line, switches, values, box, calibration }} /> : null}
      {status?.mode === 'A' ? <StopTimerCard timers={timers} /> : null}
      {status?.mode === 'M' ? <ManualPanel {...{ line, switches, calibration, inching, timers }} /> : null}
      <InfoPanel status={status} />
    </>
  );
});

const RelayThermostatView = ({ screen }: { screen: IndexWenDu04 }) => (
  <>
    <TimelinePage periods={screen.state.ytlLog}>
      <HistoryCard window={screen.history.window} Chart={TrendChart} plainSlider />
      <WhileOnline online={screen.line.state.zaiXian}>
        <Controls screen={screen} />
      </WhileOnline>
    </TimelinePage>
    <PowerOnPicker switches={screen.switches} />
    <CalibrationDialog calibration={screen.calibration} />
    <RelayInching inching={screen.inching} onConfirm={() => screen.inching.jiDianQiZiSuoUpdate()} />
    <BusyCover busy={screen.line.busy} />
    <LoadingCover loading={screen.line.loading} />
  </>
);

const styles = StyleSheet.create({
  facts: { flexDirection: 'row', flexWrap: 'wrap', paddingVertical: 8 },
  fact: { width: '50%', alignItems: 'center', gap: 2, paddingVertical: 8 },
  reading: { width: '100%', paddingTop: 8, alignItems: 'center' },
});

export default asScreen(IndexWenDu04, RelayThermostatView);
