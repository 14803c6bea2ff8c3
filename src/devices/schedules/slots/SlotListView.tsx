/** The view of `SlotList`, for thermostats, level controllers and cold stores. */
import { StyleSheet } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Page } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import { EntryCard } from '../EntryCard';
import { slotKinds } from './slotKinds';
import { SlotList } from './SlotList';

function SlotListView({ screen }: { screen: SlotList }) {
  const { list } = screen.state;
  if (!screen.params.isCurrentVersion)
    return (
      <Page>
        <Text style={styles.outdated}>{t('FENDUANWENKONG请将固件升级到最新版本')}</Text>
      </Page>
    );
  return (
    <Page testID="slots">
      <ListPlaceholder
        list={list}
        hasLoadingFailed={screen.listRequest.state.hasLoadingFailed}
        onRetry={() => screen.listRequest.retry()}
        emptyTexts={[t('FENDUANWENKONG未设置温控器')]}
      />
      {list?.map((slot, n) => (
        <EntryCard
          // oxlint-disable-next-line react/no-array-index-key -- devices may send the same id twice, and rows never move
          key={n}
          lines={screen.formatSlotLines(slot)}
          on={slot.enabled}
          onSwitch={() => screen.updateState(slot)}
          onOpen={() => screen.editSlot(slot)}
        />
      ))}
      <BusyOverlayView busy={screen.busy} />
    </Page>
  );
}

const styles = StyleSheet.create({
  outdated: {
    margin: 24,
    marginTop: 64,
    fontSize: font.title,
    lineHeight: 30,
    textAlign: 'center',
    color: colors.quiet,
  },
});

export default createScreenVariants(SlotList, SlotListView, slotKinds);
