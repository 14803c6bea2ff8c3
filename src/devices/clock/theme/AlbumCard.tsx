/** The slots of the clock's album, and how it plays them. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t, type TextKey } from '../../../shell/i18n';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Card, CardHead, Row } from '../../../widgets/Page';
import { Picture, type PictureName } from '../../../widgets/Picture';
import { colors, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { PendingField } from '../../kit/entry/PendingField';
import { SwitchRow } from '../../kit/page/SwitchRow';
import type { Theme } from './Theme';

/** The clock knows each by its place. */
const effects: TextKey[] = ['WEATHER随机', 'WEATHER左右滑动', 'WEATHER上下滑动', 'WEATHER淡入淡出'];

export const AlbumCard = observer(({ screen }: { screen: Theme }) => {
  const { state } = screen;
  const choices = effects.map((key, value) => ({ label: t(key), value }));
  const closeList = () => (state.choosing = undefined);
  const keepPhoto = () => (state.delIndex = undefined);
  return (
    <Card>
      <CardHead title={t('WEATHER相册')} />
      <View style={styles.grid}>
        {[...(state.album?.slots.keys() ?? [])].map(slot => (
          <Slot key={slot} screen={screen} slot={slot} />
        ))}
      </View>
      <SwitchRow
        label={`${t('WEATHER自动播放')}:`}
        on={state.autoPlay}
        onSwitch={on => screen.switchAutoPlay(on)}
        testID="auto-play"
      />
      <Row
        label={`${t('WEATHER播放速度')}:`}
        value={
          <PendingField
            edit={screen.speed}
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
        onPress={() => (state.choosing = 'effect')}
        last
        testID="effect"
      />
      <ChoiceDialog
        visible={state.choosing === 'effect'}
        title={t('WEATHER显示效果')}
        choices={choices}
        marked={state.album?.effect}
        onChoice={effect => screen.chooseEffect(effect)}
        onClose={closeList}
        onBack={closeList}
      />
      <CustomModal
        danger
        visible={state.delIndex !== undefined}
        title={t('提示信息')}
        button1={t('取消')}
        button2={t('确认')}
        onCancel={keepPhoto}
        onBack={keepPhoto}
        onConfirm={() => screen.deletePhoto()}
      >
        {`${t('确认要删除设备上对应的照片吗')}?`}
      </CustomModal>
    </Card>
  );
});

const Slot = observer(({ screen, slot }: { screen: Theme; slot: number }) => {
  const { state } = screen;
  const { slots, selectable } = state.album!;
  const used = slots[slot];
  const control = (name: TextKey, picture: PictureName, color: string, onPress: () => void) => (
    <Touch label={`${t(name)} ${slot + 1}`} onPress={onPress} style={styles.control}>
      <Picture name={picture} size={25} color={color} />
    </Touch>
  );
  return (
    <View style={styles.place}>
      <View style={[styles.tile, used && styles.used]}>
        {!used ? (
          control('添加', 'add', colors.faint, () => screen.openSlot(slot))
        ) : selectable && state.selected !== slot ? (
          control('WEATHER照片', 'photoThere', colors.accent, () => (state.selected = slot))
        ) : (
          <>
            {control('删除', 'delete', colors.bad, () => (state.delIndex = slot))}
            {control('WEATHER更换照片', 'photoFolder', colors.accentDeep, () => screen.openSlot(slot))}
          </>
        )}
      </View>
    </View>
  );
});

const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: -4, marginBottom: 4 },
  place: { width: '25%', aspectRatio: 1, padding: 4 },
  tile: { flex: 1, flexDirection: 'row', borderRadius: radius.field, backgroundColor: colors.page },
  used: { backgroundColor: colors.accentSoft },
  control: { flex: 1, alignItems: 'center', justifyContent: 'center' },
});
