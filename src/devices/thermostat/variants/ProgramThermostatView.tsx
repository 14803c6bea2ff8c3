/** What the page of a thermostat with a program shows. */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { chinese, t } from '../../../shell/i18n';
import { TrendChart } from '../../../widgets/charts/TrendChart';
import { Switch } from '../../../widgets/entry/Switch';
import { Pill } from '../../../widgets/marks/Pill';
import { Card, CardHead, Page, Row } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { HistoryCard } from '../../kit/history/HistoryCard';
import { BusyCover } from '../../kit/line/BusyCover';
import { LoadingCover } from '../line/LoadingCover';
import { WhileOnline } from '../../kit/page/OfflineView';
import type { ValueName } from '../controls/Values';
import { labelOf } from '../line/models';
import type { ThermostatStatus } from '../line/status';
import { Current, Direction, NowRow, RelayWork } from '../panels/AutoPanel';
import { CalibrationDialog, StopQuestion } from '../panels/dialogs';
import { ProductLabel } from '../panels/Reading';
import { StopRow } from '../panels/ThresholdCard';
import { TypedValue } from '../panels/TypedValue';
import { ValueRow } from '../panels/ValueRow';
import { convertMinutesToHoursAndMinutes } from './durations';
import { type Segment, segments, segmentTitles } from './Program';
import { IndexWenDuZiZhu } from './ProgramThermostat';

type Props = { screen: IndexWenDuZiZhu; status: ThermostatStatus };

/** By the sensor's code. */
const badges: Record<number, string> = { 2: chinese('温度过高'), 3: chinese('温度过低') };
const runningTitles: Record<number, string> = { 0: chinese('未开始'), ...segmentTitles };

const StatusCard = observer(({ screen: { line, switches, values, fields, calibration }, status }: Props) => {
  const value = { values, box: (name: ValueName) => <TypedValue fields={fields} name={name} /> };
  const badge = badges[status.sensor];
  return (
    <Card>
      <CardHead title={t('SC1000233')}>
        {line.rules.hasDirection ? <Direction line={line} switches={switches} /> : null}
      </CardHead>
      <NowRow work={<RelayWork line={line} />}>
        {[0, 1, 2, 3].includes(status.sensor) ? (
          <Current line={line} calibration={calibration} mark={badge && <Pill text={badge} tone="bad" />} />
        ) : null}
      </NowRow>
      <ValueRow {...value} name="setPoint" />
      <ValueRow {...value} name="hysteresis" />
      <ValueRow {...value} name="preAlarm" last />
    </Card>
  );
});

const RunCard = observer(({ screen, status: { running } }: Props) => {
  const { hours, minutes } = convertMinutesToHoursAndMinutes(running.minutesLeft);
  return (
    <Card>
      <CardHead title={Number.isNaN(running.segment) ? '--' : (runningTitles[running.segment] ?? '')}>
        <Text style={styles.left} testID="time-left">
          {chinese(`剩余时间 ${hours} 时 ${minutes} 分钟`)}
        </Text>
      </CardHead>
      <StopRow switches={screen.switches} runningPicture="play" />
    </Card>
  );
});

const SegmentCard = observer(({ screen: { program, fields }, status, segment }: Props & { segment: Segment }) => {
  const enabled = program.enabled[segment];
  return (
    <Card>
      <CardHead title={segmentTitles[segment]}>
        <Switch label={segmentTitles[segment]} on={enabled} onPress={() => program.flip(segment)} />
      </CardHead>
      <Row label={chinese('每')} value={<TypedValue fields={fields} name={`minutes${segment}`} />} />
      <Row
        label={chinese(status.heats ? '温度增加' : '温度减少')}
        value={<TypedValue fields={fields} name={`step${segment}`} />}
      />
      <Row last label={chinese('工作时长')} value={<TypedValue fields={fields} name={`hours${segment}`} />} />
    </Card>
  );
});

const Controls = observer(({ screen }: Pick<Props, 'screen'>) => {
  const { status } = screen.line.state;
  return status?.mode === 'A' ? (
    <>
      <StatusCard screen={screen} status={status} />
      <RunCard screen={screen} status={status} />
      {segments.map(segment => (
        <SegmentCard key={segment} screen={screen} status={status} segment={segment} />
      ))}
    </>
  ) : null;
});

const ProgramThermostatView = ({ screen }: Pick<Props, 'screen'>) => (
  <Page>
    <ProductLabel text={labelOf(screen.device)} />
    <HistoryCard window={screen.history.window} Chart={TrendChart} plainSlider />
    <WhileOnline online={screen.line.state.zaiXian}>
      <Controls screen={screen} />
    </WhileOnline>
    <CalibrationDialog calibration={screen.calibration} />
    <StopQuestion switches={screen.switches} />
    <BusyCover busy={screen.line.busy} />
    <LoadingCover loading={screen.line.loading} />
  </Page>
);

const styles = StyleSheet.create({
  left: { color: colors.quiet, fontSize: font.text, fontVariant: ['tabular-nums'] },
});

export default asScreen(IndexWenDuZiZhu, ProgramThermostatView);
