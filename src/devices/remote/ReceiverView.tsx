/** The view of the receiver for remote controls. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { ValueBox } from '../../widgets/entry/NumberField';
import { Card, Page, Row } from '../../widgets/Page';
import { Icon } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors } from '../../widgets/theme';
import { ConfirmDeleteDialog } from '../kit/binding/ConfirmDeleteDialog';
import { RenameDialog } from '../kit/binding/RenameDialog';
import { ValueEditDialog } from '../kit/entry/ValueEditDialog';
import { BusyOverlayView, UpgradeOverlay } from '../kit/link/BusyOverlayView';
import { DeviceCard } from '../kit/page/DeviceCard';
import { WhileOnline } from '../kit/page/OfflineView';
import { NoticeSwitchRow, SwitchRow } from '../kit/page/SwitchRow';
import { createLogTile, createLoopTile, createShareTiles, TileGrid, createTimerTiles } from '../kit/page/TileGrid';
import { KeyPad, keyNames } from './KeyPad';
import { OFF, ON, STOP } from './KeyPress';
import { LearningDialog } from './LearningDialog';
import { Receiver } from './Receiver';

const LearnedKeys = observer(({ receiver }: { receiver: Receiver }) => (
  <View style={styles.keys}>
    {([ON, STOP, OFF] as const).map(key => {
      const isLearned = receiver.isLearned(key);
      return (
        <View
          key={key}
          accessible
          role="checkbox"
          aria-checked={isLearned}
          aria-disabled
          aria-label={t(keyNames[key])}
          style={[styles.key, key !== ON && styles.divided]}
        >
          {isLearned === undefined ? (
            <Text style={styles.unknown}>--</Text>
          ) : (
            <Icon name={isLearned ? 'checked' : 'ring'} size={16} color={isLearned ? colors.good : colors.faint} />
          )}
          <Text style={isLearned ? styles.learned : styles.unknown}>{t(keyNames[key])}</Text>
        </View>
      );
    })}
  </View>
));

const ReceiverView = ({ screen }: { screen: Receiver }) => {
  const { state, binding, schedules } = screen;
  return (
    <Page>
      <DeviceCard screen={screen} />
      <Card>
        <SwitchRow
          label={`${t('YAOKONG禁止按键')}:`}
          on={state.keyDisable}
          onSwitch={on => screen.setKeyDisable(on)}
          last={binding.isShare}
          testID="key-lock"
        />
        <NoticeSwitchRow
          isShare={binding.isShare}
          on={state.weixinNotice}
          onSwitch={on => screen.setWeiXinNotice(on)}
        />
      </Card>
      <WhileOnline isOnline={state.zaiXian}>
        <Card>
          <Row
            label={`${t('YAOKONG工作频率')}:`}
            value={
              <ValueBox
                label={t('YAOKONG工作频率')}
                value={state.freq}
                unit={state.freq && 'M'}
                onPress={() => screen.openFrequencyDialog()}
                testID="freq"
              />
            }
          />
          <LearnedKeys receiver={screen} />
        </Card>
        <KeyPad receiver={screen} />
        <TileGrid
          tiles={[
            ...createShareTiles(binding),
            ...createTimerTiles(schedules),
            createLoopTile(schedules),
            createLogTile(screen),
          ]}
        />
      </WhileOnline>
      <RenameDialog binding={binding} />
      <ValueEditDialog edit={screen.freqModal} />
      <LearningDialog receiver={screen} />
      <ConfirmDeleteDialog binding={binding} />
      <BusyOverlayView busy={screen.busy} />
      <UpgradeOverlay upgrade={screen.upgrade} />
    </Page>
  );
};

export default createScreen(Receiver, ReceiverView);

const styles = StyleSheet.create({
  keys: { flexDirection: 'row', paddingVertical: 14 },
  key: { flex: 1, flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 6 },
  divided: { borderLeftWidth: 1, borderLeftColor: colors.line },
  learned: { fontWeight: '600' },
  unknown: { color: colors.quiet },
});
