/** The photos in the clock's album, and the settings of its slide show. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t, type TextKey } from '../../../shell/i18n';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Card, CardHeader, Row } from '../../../widgets/Page';
import { Icon, type IconName } from '../../../widgets/Icon';
import { colors, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { PendingField } from '../../kit/entry/PendingField';
import { SwitchRow } from '../../kit/page/SwitchRow';
import type { Theme } from './Theme';

/** The position of an effect is the code that the clock uses. */
const effectTexts: TextKey[] = ['WEATHER随机', 'WEATHER左右滑动', 'WEATHER上下滑动', 'WEATHER淡入淡出'];

export const AlbumCard = observer(({ screen }: { screen: Theme }) => {
  const { state } = screen;
  const choices = effectTexts.map((key, value) => ({ label: t(key), value }));
  const closeChoices = () => (state.openChoice = undefined);
  const closeDeleteDialog = () => (state.delIndex = undefined);
  return (
    <Card>
      <CardHeader title={t('WEATHER相册')} />
      <View style={styles.grid}>
        {[...(state.album?.slots.keys() ?? [])].map(slot => (
          <AlbumSlot key={slot} screen={screen} slot={slot} />
        ))}
      </View>
      <SwitchRow
        label={`${t('WEATHER自动播放')}:`}
        on={state.autoPlay}
        onSwitch={on => screen.setAutoPlay(on)}
        testID="auto-play"
      />
      <Row
        label={`${t('WEATHER播放速度')}:`}
        value={
          <PendingField
            edit={screen.speedEdit}
            field="speed"
            reported={state.speed?.toString()}
            label={t('WEATHER播放速度')}
            unit="s"
            keyboardType="number-pad"
          />
        }
      />
      <Row
        label={`${t('WEATHER显示效果')}:`}
        value={choices[state.album?.effect ?? -1]?.label ?? '--'}
        onPress={() => (state.openChoice = 'effect')}
        last
        testID="effect"
      />
      <ChoiceDialog
        visible={state.openChoice === 'effect'}
        title={t('WEATHER显示效果')}
        choices={choices}
        selected={state.album?.effect}
        onChoice={effect => screen.setEffect(effect)}
        onClose={closeChoices}
        onBackKey={closeChoices}
      />
      <CustomModal
        danger
        visible={state.delIndex !== undefined}
        title={t('提示信息')}
        button1={t('取消')}
        button2={t('确认')}
        onCancel={closeDeleteDialog}
        onBackKey={closeDeleteDialog}
        onConfirm={() => screen.deletePhoto()}
      >
        {`${t('确认要删除设备上对应的照片吗')}?`}
      </CustomModal>
    </Card>
  );
});

const AlbumSlot = observer(({ screen, slot }: { screen: Theme; slot: number }) => {
  const { state } = screen;
  const { slots, mustSelectFirst } = state.album!;
  const hasPhoto = slots[slot];
  const renderButton = (name: TextKey, icon: IconName, color: string, onPress: () => void) => (
    <Touch label={`${t(name)} ${slot + 1}`} onPress={onPress} style={styles.control}>
      <Icon name={icon} size={25} color={color} />
    </Touch>
  );
  const renderButtons = () => {
    if (!hasPhoto) return renderButton('添加', 'add', colors.faint, () => screen.openPhotoUpload(slot));
    const showsButtons = !mustSelectFirst || state.selected === slot;
    if (!showsButtons) return renderButton('WEATHER照片', 'photoThere', colors.accent, () => (state.selected = slot));
    return (
      <>
        {renderButton('删除', 'delete', colors.bad, () => (state.delIndex = slot))}
        {renderButton('WEATHER更换照片', 'photoFolder', colors.accentDeep, () => screen.openPhotoUpload(slot))}
      </>
    );
  };
  return (
    <View style={styles.slot}>
      <View style={[styles.tile, hasPhoto && styles.used]}>{renderButtons()}</View>
    </View>
  );
});

const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: -4, marginBottom: 4 },
  slot: { width: '25%', aspectRatio: 1, padding: 4 },
  tile: { flex: 1, flexDirection: 'row', borderRadius: radius.field, backgroundColor: colors.page },
  used: { backgroundColor: colors.accentSoft },
  control: { flex: 1, alignItems: 'center', justifyContent: 'center' },
});
