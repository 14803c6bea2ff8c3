/** The view of `RunLogThermostat`. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { keepChinese } from '../../../shell/i18n';
import { TrendChart } from '../../../widgets/charts/TrendChart';
import { Card } from '../../../widgets/Page';
import { RelayInchingDialog } from '../../kit/entry/RelayInchingDialog';
import { HistoryCard } from '../../kit/history/HistoryCard';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { LoadingOverlay } from '../link/LoadingOverlay';
import { BigReading } from '../../kit/page/BigReading';
import { ReadOnlyValue } from '../../kit/page/ReadOnlyValue';
import { WhileOnline } from '../../kit/page/OfflineView';
import { unitSymbol } from '../../kit/readings/temperatureUnits';
import type { ValueName } from '../controls/Values';
import type { ThermostatLink } from '../link/ThermostatLink';
import { AutoPanel } from '../panels/AutoPanel';
import { CalibrationDialog, PowerOnPicker } from '../panels/dialogs';
import { ManualPanel } from '../panels/ManualPanel';
import { Reading } from '../panels/Reading';
import { EmergencyStopTimerCard } from '../panels/timerTiles';
import { KeyboardInput } from '../panels/KeyboardInput';
import { formatRuntime } from './durations';
import { RunLogThermostat } from './RunLogThermostat';
import { TimelinePage } from './TimelinePage';

/** The index is the code that the thermostat reports for its sensor. */
const sensorTexts = [keepChinese('正常'), keepChinese('传感器异常'), keepChinese('高温报警')];

function formatSetPoint(setPoint: string | undefined, unit: string): string {
  if (setPoint === undefined) return '--';
  const isUnset = Number(setPoint) <= 0;
  return isUnset ? '---' : setPoint + unit;
}

const InfoPanel = observer(({ link }: { link: ThermostatLink }) => {
  const { status, isStatusOutdated } = link.state;
  const { reading = '--', setPoint, fluctuation = '--', period = '--', runSeconds, alarmSeconds } = status?.panel ?? {};
  // Models whose unit can't be changed measure in °C.
  const unit = unitSymbol(status?.unit, { fallback: '℃' });
  const sensorText = isStatusOutdated ? undefined : sensorTexts[status?.sensor ?? NaN];
  return (
    <>
      <Card style={styles.facts}>
        <ReadOnlyValue style={styles.fact} name={keepChinese('本次开机')} value={formatRuntime(runSeconds)} />
        <ReadOnlyValue style={styles.fact} name={keepChinese('报警')} value={formatRuntime(alarmSeconds)} />
      </Card>
      <Card style={styles.facts}>
        <View style={styles.reading}>
          {isStatusOutdated ? (
            <Reading link={link} />
          ) : (
            <BigReading value={reading} unit={unit} testID="panel-reading" />
          )}
        </View>
        <ReadOnlyValue style={styles.fact} name={keepChinese('设定值:')} value={formatSetPoint(setPoint, unit)} />
        <ReadOnlyValue style={styles.fact} name={keepChinese('状态:')} value={sensorText ?? '--'} />
        <ReadOnlyValue style={styles.fact} name={keepChinese('波动值:')} value={fluctuation + unit} />
        <ReadOnlyValue style={styles.fact} name={keepChinese('时间段:')} value={keepChinese(`${period}分钟`)} />
      </Card>
    </>
  );
});

const Controls = observer(({ screen }: { screen: RunLogThermostat }) => {
  const { link, switches, values, fields, calibration, inching, timers } = screen;
  const { status } = link.state;
  const renderInput = (name: ValueName) => <KeyboardInput fields={fields} name={name} />;
  return (
    <>
      {status?.mode === 'A' ? (
        <AutoPanel
          link={link}
          switches={switches}
          values={values}
          renderInput={renderInput}
          calibration={calibration}
        />
      ) : null}
      {status?.mode === 'A' ? <EmergencyStopTimerCard timers={timers} /> : null}
      {status?.mode === 'M' ? (
        <ManualPanel link={link} switches={switches} calibration={calibration} inching={inching} timers={timers} />
      ) : null}
      <InfoPanel link={link} />
    </>
  );
});

const RunLogThermostatView = ({ screen }: { screen: RunLogThermostat }) => (
  <>
    <TimelinePage periods={screen.state.ytlLog}>
      <HistoryCard window={screen.history.window} Chart={TrendChart} withoutSparkline />
      <WhileOnline isOnline={screen.link.state.zaiXian}>
        <Controls screen={screen} />
      </WhileOnline>
    </TimelinePage>
    <PowerOnPicker switches={screen.switches} />
    <CalibrationDialog calibration={screen.calibration} />
    <RelayInchingDialog inching={screen.inching} onConfirm={() => screen.inching.jiDianQiZiSuoUpdate()} />
    <BusyOverlayView busy={screen.link.busy} />
    <LoadingOverlay loading={screen.link.loading} />
  </>
);

const styles = StyleSheet.create({
  facts: { flexDirection: 'row', flexWrap: 'wrap', paddingVertical: 8 },
  fact: { width: '50%', alignItems: 'center', gap: 2, paddingVertical: 8 },
  reading: { width: '100%', paddingTop: 8, alignItems: 'center' },
});

export default createScreen(RunLogThermostat, RunLogThermostatView);
