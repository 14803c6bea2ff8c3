/** The view of a cold store's screen. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { keepChinese, t } from '../../shell/i18n';
import { TrendChart, type TrendChartProps } from '../../widgets/charts/TrendChart';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Card, Page } from '../../widgets/Page';
import { Icon } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font, radius, cardPadding } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { HistoryCard } from '../kit/history/HistoryCard';
import { BusyOverlayView } from '../kit/link/BusyOverlayView';
import { WhileOnline } from '../kit/page/OfflineView';
import { PowerButtons } from '../kit/page/PowerButton';
import { WorkStateIcon } from '../kit/page/WorkStateIcon';
import { ColdStore } from './ColdStore';
import { EntryDialog } from './EntryDialog';
import { getMainChartBounds } from './history';
import { StageCard } from './StageCard';
import { dialogs } from './settingFields';

type Props = { screen: ColdStore };

const temperatureChips = [
  { label: keepChinese('化霜:'), reading: 'defrostTemperature', dialog: dialogs.defrostCorrection },
  { label: keepChinese('库温:'), reading: 'storeTemperature', dialog: dialogs.storeCorrection },
] as const;

const StatusCard = observer(({ screen: { link, editor } }: Props) => (
  <Card style={styles.status}>
    <View style={styles.backdrop}>
      <Icon name="coldStore" size={84} color={colors.cool} />
    </View>
    {temperatureChips.map(({ label, reading, dialog }) => (
      <Touch key={label} onPress={() => editor.openDialog(dialog)} style={styles.chip} testID={reading}>
        <Text style={styles.chipLabel}>{label}</Text>
        <Text numberOfLines={1} style={[styles.degrees, reading === 'storeTemperature' && styles.storeDegrees]}>
          {link.state.status[reading] ?? '--'}
          <Text style={styles.chipLabel}>℃</Text>
        </Text>
        <Icon name="calibrate" size={18} color={colors.accentDeep} />
      </Touch>
    ))}
    <Text style={styles.runState} testID="run-state">
      {link.state.status.runText}
    </Text>
  </Card>
));

const PowerCard = observer(({ screen }: Props) => {
  const { power, cooling, defrost } = screen.link.state.status;
  return (
    <Card style={styles.power}>
      <PowerButtons reportedValue={power} onPress={on => screen.setPower(on)} />
      <View style={[styles.workStateIcons, Number.isNaN(power) && styles.unknown]}>
        <WorkStateIcon
          size={28}
          icon={cooling.isRunning ? 'cool' : 'coolOff'}
          activity={cooling.isRunning ? 'cool' : undefined}
        />
        <WorkStateIcon size={28} icon="defrost" activity={defrost.isRunning ? 'warm' : undefined} />
      </View>
    </Card>
  );
});

const defrostTags = {
  enabled: { text: keepChinese('已启用'), color: colors.good, backgroundColor: colors.goodSoft },
  disabled: { text: keepChinese('已停用'), color: colors.bad, backgroundColor: colors.badSoft },
  unknown: { text: '--', color: colors.text, backgroundColor: colors.page },
};

function getDefrostTag(isEnabled: boolean | undefined) {
  if (isEnabled === undefined) return defrostTags.unknown;
  return isEnabled ? defrostTags.enabled : defrostTags.disabled;
}

const DefrostTags = observer(({ screen }: Props) => {
  const { alarm, isDefrostEnabled } = screen.link.state.status;
  const { text, color, backgroundColor } = getDefrostTag(isDefrostEnabled);
  return (
    <>
      {alarm ? (
        <View role="alert" style={styles.alarm}>
          <Icon name="warning" size={18} color={colors.bad} />
          <Text style={[styles.tagText, { color: colors.bad }]}>{alarm}</Text>
        </View>
      ) : null}
      <Touch
        label={`${keepChinese('除霜')} ${text}`}
        disabled={isDefrostEnabled === undefined}
        onPress={() => screen.askToToggleDefrost()}
        hitSlop={6}
        style={[styles.tag, { backgroundColor }]}
        testID="defrost-tag"
      >
        <Text style={[styles.tagText, { color }]}>{text}</Text>
      </Touch>
    </>
  );
});

const DefrostConfirmation = observer(({ screen }: Props) => {
  const { defrostToConfirm } = screen.state;
  const close = () => (screen.state.defrostToConfirm = undefined);
  return (
    <CustomModal
      visible={defrostToConfirm !== undefined}
      title={keepChinese('提示')}
      buttonAlone={t('SC1000139')}
      onConfirm={() => screen.confirmDefrost()}
      onClose={close}
      closeOnTitlePress
    >
      <Text onPress={close} style={styles.question}>
        {keepChinese(defrostToConfirm ? '确认启用除霜吗?' : '确认停用除霜吗?')}
      </Text>
    </CustomModal>
  );
});

const Chart = (props: TrendChartProps) => <TrendChart {...props} height={180} bounds={getMainChartBounds} />;

const ColdStoreView = ({ screen }: Props) => (
  <Page testID="cold-store">
    <WhileOnline isOnline={screen.link.state.zaiXian}>
      <StatusCard screen={screen} />
      <PowerCard screen={screen} />
      <StageCard screen={screen} name="cooling" />
      <StageCard screen={screen} name="defrost">
        <DefrostTags screen={screen} />
      </StageCard>
    </WhileOnline>
    <HistoryCard window={screen.history.window} Chart={Chart} withoutSparkline />
    <EntryDialog screen={screen} />
    <DefrostConfirmation screen={screen} />
    <BusyOverlayView busy={screen.link.busy} />
  </Page>
);

const styles = StyleSheet.create({
  status: { gap: 8, paddingTop: cardPadding, paddingBottom: 12, backgroundColor: colors.coolSoft },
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
  workStateIcons: { flexDirection: 'row', gap: 14, marginLeft: 8 },
  unknown: { opacity: 0.45 },
  alarm: { flexDirection: 'row', alignItems: 'center', gap: 2 },
  tag: { minWidth: 68, height: 32, alignItems: 'center', justifyContent: 'center', borderRadius: 16 },
  tagText: { fontSize: font.small, fontWeight: '600' },
  question: { paddingVertical: 20, fontSize: font.text, textAlign: 'center' },
});

export default createScreen(ColdStore, ColdStoreView);
