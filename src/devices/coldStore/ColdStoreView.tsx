/** What a cold store's page shows. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../navigation/asScreen';
import { chinese, t } from '../../shell/i18n';
import { TrendChart, type TrendChartProps } from '../../widgets/charts/TrendChart';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Card, Page } from '../../widgets/Page';
import { Picture } from '../../widgets/Picture';
import { Text } from '../../widgets/Text';
import { colors, font, radius, space } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { HistoryCard } from '../kit/history/HistoryCard';
import { BusyCover } from '../kit/line/BusyCover';
import { PowerButtons } from '../kit/page/PowerButton';
import { WorkPicture } from '../kit/page/WorkPicture';
import { IndexLengKu } from './ColdStore';
import { EntryDialog } from './EntryDialog';
import { pageAxis } from './history';
import { StageCard } from './StageCard';
import { dialogs } from './values';

type Props = { screen: IndexLengKu };

const chips = [
  { label: chinese('化霜:'), reading: 'defrostTemperature', dialog: dialogs.defrostCorrection },
  { label: chinese('库温:'), reading: 'storeTemperature', dialog: dialogs.storeCorrection },
] as const;

const StatusArea = observer(({ screen: { line, entries } }: Props) => (
  <Card style={styles.status}>
    <View style={styles.backdrop}>
      <Picture name="coldStore" size={84} color={colors.cool} />
    </View>
    {chips.map(({ label, reading, dialog }) => (
      <Touch key={label} onPress={() => entries.open(dialog)} style={styles.chip} testID={reading}>
        <Text style={styles.chipLabel}>{label}</Text>
        <Text numberOfLines={1} style={[styles.degrees, reading === 'storeTemperature' && styles.storeDegrees]}>
          {line.state.status[reading] ?? '--'}
          <Text style={styles.chipLabel}>℃</Text>
        </Text>
        <Picture name="calibrate" size={18} color={colors.accentDeep} />
      </Touch>
    ))}
    <Text style={styles.runState} testID="run-state">
      {line.state.status.runText}
    </Text>
  </Card>
));

const PowerCard = observer(({ screen }: Props) => {
  const { power, cooling, defrost } = screen.line.state.status;
  return (
    <Card style={styles.power}>
      <PowerButtons reported={power} onPress={on => screen.setPower(on)} />
      <View style={[styles.works, Number.isNaN(power) && styles.unknown]}>
        <WorkPicture
          size={28}
          picture={cooling.running ? 'cool' : 'coolOff'}
          active={cooling.running ? 'cool' : undefined}
        />
        <WorkPicture size={28} picture="defrost" active={defrost.running ? 'warm' : undefined} />
      </View>
    </Card>
  );
});

const defrostTags = {
  true: { text: chinese('已启用'), color: colors.good, backgroundColor: colors.goodSoft },
  false: { text: chinese('已停用'), color: colors.bad, backgroundColor: colors.badSoft },
  undefined: { text: '--', color: colors.text, backgroundColor: colors.page },
};

const DefrostTags = observer(({ screen }: Props) => {
  const { alarm, defrostEnabled } = screen.line.state.status;
  const { text, color, backgroundColor } = defrostTags[`${defrostEnabled}`];
  return (
    <>
      {alarm ? (
        <View role="alert" style={styles.alarm}>
          <Picture name="warning" size={18} color={colors.bad} />
          <Text style={[styles.tagText, { color: colors.bad }]}>{alarm}</Text>
        </View>
      ) : null}
      <Touch
        label={`${chinese('除霜')} ${text}`}
        disabled={defrostEnabled === undefined}
        onPress={() => screen.askToSwitchDefrost()}
        reach={6}
        style={[styles.tag, { backgroundColor }]}
        testID="defrost-tag"
      >
        <Text style={[styles.tagText, { color }]}>{text}</Text>
      </Touch>
    </>
  );
});

const DefrostQuestion = observer(({ screen }: Props) => {
  const { askedToDefrost } = screen.state;
  const close = () => (screen.state.askedToDefrost = undefined);
  return (
    <CustomModal
      visible={askedToDefrost !== undefined}
      title={chinese('提示')}
      buttonAlone={t('SC1000139')}
      onConfirm={() => screen.confirmDefrost()}
      onOutside={close}
      titleCloses
    >
      <Text onPress={close} style={styles.question}>
        {chinese(askedToDefrost ? '确认启用除霜吗?' : '确认停用除霜吗?')}
      </Text>
    </CustomModal>
  );
});

const Chart = (chart: TrendChartProps) => <TrendChart {...chart} height={180} bounds={pageAxis} />;

const ColdStoreView = ({ screen }: Props) => (
  <Page testID="cold-store">
    <StatusArea screen={screen} />
    <PowerCard screen={screen} />
    <StageCard screen={screen} name="cooling" />
    <StageCard screen={screen} name="defrost">
      <DefrostTags screen={screen} />
    </StageCard>
    <HistoryCard window={screen.history.window} Chart={Chart} plainSlider />
    <EntryDialog screen={screen} />
    <DefrostQuestion screen={screen} />
    <BusyCover busy={screen.line.busy} />
  </Page>
);

const styles = StyleSheet.create({
  status: { gap: 8, paddingTop: space, paddingBottom: 12, backgroundColor: colors.coolSoft },
  backdrop: { position: 'absolute', top: 26, right: 0, opacity: 0.35 },
  chip: {
    alignSelf: 'flex-start',
    minWidth: '74%',
    maxWidth: '100%',
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingHorizontal: 10,
    borderRadius: radius.field,
    backgroundColor: colors.card,
  },
  chipLabel: { flexShrink: 0, fontSize: font.small, fontWeight: '400', color: colors.quiet },
  degrees: { flexGrow: 1, flexShrink: 1, fontSize: font.title, fontWeight: '600', fontVariant: ['tabular-nums'] },
  storeDegrees: { fontSize: font.large, lineHeight: 52, color: colors.cool },
  runState: { alignSelf: 'flex-end', fontSize: font.text, fontWeight: '600', fontVariant: ['tabular-nums'] },
  power: { flexDirection: 'row', alignItems: 'center', gap: 10, paddingVertical: 12 },
  works: { flexDirection: 'row', gap: 14, marginLeft: 8 },
  unknown: { opacity: 0.45 },
  alarm: { flexDirection: 'row', alignItems: 'center', gap: 2 },
  tag: { minWidth: 68, height: 32, alignItems: 'center', justifyContent: 'center', borderRadius: 16 },
  tagText: { fontSize: font.small, fontWeight: '600' },
  question: { paddingVertical: 20, fontSize: font.text, textAlign: 'center' },
});

export default asScreen(IndexLengKu, ColdStoreView);
