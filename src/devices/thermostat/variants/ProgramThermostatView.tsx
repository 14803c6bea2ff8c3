/** The view of `ProgramThermostat`. */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { keepChinese, t } from '../../../shell/i18n';
import { TrendChart } from '../../../widgets/charts/TrendChart';
import { Switch } from '../../../widgets/entry/Switch';
import { Pill } from '../../../widgets/indicators/Pill';
import { Card, CardHeader, Page, Row } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { HistoryCard } from '../../kit/history/HistoryCard';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { LoadingOverlay } from '../link/LoadingOverlay';
import { WhileOnline } from '../../kit/page/OfflineView';
import type { ValueName } from '../controls/Values';
import { getCustomLabel } from '../link/models';
import type { ThermostatStatus } from '../link/status';
import { CurrentReading, DirectionSelector, CurrentStateRow, RelayStateIndicator } from '../panels/AutoPanel';
import { CalibrationDialog, EmergencyStopDialog } from '../panels/dialogs';
import { ModeHeader, ProductLabel } from '../panels/Reading';
import { EmergencyStopRow } from '../panels/ThresholdCard';
import { KeyboardInput } from '../panels/KeyboardInput';
import { ValueRow } from '../panels/ValueRow';
import { convertMinutesToHoursAndMinutes } from './durations';
import { type Segment, segments, segmentTitles } from './TemperatureProgram';
import { ProgramThermostat } from './ProgramThermostat';

type Props = { screen: ProgramThermostat; status: ThermostatStatus };

/** The codes for the state of the sensor: good, faulty, too hot and too cold. For other codes, no reading is shown. */
const knownSensorCodes = new Set([0, 1, 2, 3]);
/** The key is one of `knownSensorCodes`. */
const sensorBadges: Record<number, string> = { 2: keepChinese('温度过高'), 3: keepChinese('温度过低') };
/** The key is the number of the current segment. */
const progressTitles: Record<number, string> = { 0: keepChinese('未开始'), ...segmentTitles };

const StatusCard = observer(({ screen: { link, switches, values, fields, calibration }, status }: Props) => {
  const inputProps = { values, renderInput: (name: ValueName) => <KeyboardInput fields={fields} name={name} /> };
  const badgeText = sensorBadges[status.sensor];
  return (
    <Card>
      <CardHeader title={t('SC1000233')}>
        {link.rules.hasDirection ? <DirectionSelector link={link} switches={switches} /> : null}
      </CardHeader>
      <CurrentStateRow link={link} workState={<RelayStateIndicator link={link} />}>
        {knownSensorCodes.has(status.sensor) ? (
          <CurrentReading
            link={link}
            calibration={calibration}
            badge={badgeText && <Pill text={badgeText} tone="bad" />}
          />
        ) : null}
      </CurrentStateRow>
      <ValueRow {...inputProps} name="setPoint" />
      <ValueRow {...inputProps} name="hysteresis" />
      <ValueRow {...inputProps} name="preAlarm" last />
    </Card>
  );
});

const ProgressCard = observer(({ screen, status: { programProgress } }: Props) => {
  const { segment, minutesLeft } = programProgress;
  const { hours, minutes } = convertMinutesToHoursAndMinutes(minutesLeft);
  const title = Number.isNaN(segment) ? '--' : (progressTitles[segment] ?? '');
  return (
    <Card>
      <CardHeader title={title}>
        <Text style={styles.timeLeft} testID="time-left">
          {keepChinese(`剩余时间 ${hours} 时 ${minutes} 分钟`)}
        </Text>
      </CardHeader>
      <EmergencyStopRow switches={screen.switches} runningIcon="play" />
    </Card>
  );
});

const SegmentCard = observer(({ screen: { program, fields }, status, segment }: Props & { segment: Segment }) => {
  const enabled = program.enabledSegments[segment];
  return (
    <Card>
      <CardHeader title={segmentTitles[segment]}>
        <Switch label={segmentTitles[segment]} on={enabled} onPress={() => program.toggleSegment(segment)} />
      </CardHeader>
      <Row label={keepChinese('每')} value={<KeyboardInput fields={fields} name={`minutes${segment}`} />} />
      <Row
        label={keepChinese(status.isHeatingMode ? '温度增加' : '温度减少')}
        value={<KeyboardInput fields={fields} name={`step${segment}`} />}
      />
      <Row last label={keepChinese('工作时长')} value={<KeyboardInput fields={fields} name={`hours${segment}`} />} />
    </Card>
  );
});

/** In manual mode, the thermostat doesn't run the program. */
const ManualCard = observer(({ screen: { link, switches, calibration } }: Pick<Props, 'screen'>) => (
  <Card>
    <ModeHeader link={link} mode="M" switches={switches} />
    <CurrentStateRow link={link} workState={<RelayStateIndicator link={link} />}>
      <CurrentReading link={link} calibration={calibration} />
    </CurrentStateRow>
    <EmergencyStopRow switches={switches} runningIcon="play" />
  </Card>
));

const Controls = observer(({ screen }: Pick<Props, 'screen'>) => {
  const { status } = screen.link.state;
  if (status?.mode === 'M') return <ManualCard screen={screen} />;
  return status?.mode === 'A' ? (
    <>
      <StatusCard screen={screen} status={status} />
      <ProgressCard screen={screen} status={status} />
      {segments.map(segment => (
        <SegmentCard key={segment} screen={screen} status={status} segment={segment} />
      ))}
    </>
  ) : null;
});

const ProgramThermostatView = ({ screen }: Pick<Props, 'screen'>) => (
  <Page>
    <ProductLabel text={getCustomLabel(screen.device)} />
    <HistoryCard window={screen.history.window} Chart={TrendChart} withoutSparkline />
    <WhileOnline isOnline={screen.link.state.zaiXian}>
      <Controls screen={screen} />
    </WhileOnline>
    <CalibrationDialog calibration={screen.calibration} />
    <EmergencyStopDialog switches={screen.switches} />
    <BusyOverlayView busy={screen.link.busy} />
    <LoadingOverlay loading={screen.link.loading} />
  </Page>
);

const styles = StyleSheet.create({
  timeLeft: { color: colors.quiet, fontSize: font.text, fontVariant: ['tabular-nums'] },
});

export default createScreen(ProgramThermostat, ProgramThermostatView);
