/** Covers a device's page while a command or an upgrade is under way. */
import { observer } from 'mobx-react-lite';
import { ActivityIndicator, Pressable, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { CloseControl } from '../../../widgets/overlay/dialogs';
import { Overlay } from '../../../widgets/overlay/Overlay';
import { Text } from '../../../widgets/Text';
import { colors, radius } from '../../../widgets/theme';
import { Appear } from '../../../widgets/Appear';
import type { Busy } from './Busy';
import type { Upgrade } from '../firmware/Upgrade';

interface CoverProps {
  visible: boolean;
  text: string;
  /** Without it nothing but its owner takes the cover away. */
  onBack?: () => void;
  /** A tap anywhere counts as "back". */
  tapLifts?: boolean;
  /** In ms, so that what is over at once never flashes up. It takes the taps from the start. */
  after?: number;
}

export const Cover = ({ visible, text, onBack, tapLifts, after = 250 }: CoverProps) => (
  <Overlay visible={visible} layer="cover" onBack={onBack}>
    <Appear after={after} style={styles.shade}>
      <View role="status" style={styles.box} testID="busy">
        <ActivityIndicator size={44} color={colors.card} />
        <Text style={styles.text}>{text}</Text>
        {onBack ? <CloseControl onPress={onBack} testID="busy-close" /> : null}
      </View>
      {tapLifts ? <Pressable aria-hidden tabIndex={-1} onPress={onBack} style={StyleSheet.absoluteFill} /> : null}
    </Appear>
  </Overlay>
);

/** A `firm` cover goes only with the device's answer or the time-out. */
export const BusyCover = observer(({ busy, firm }: { busy: Busy; firm?: boolean }) => {
  const { kaiGuanZheZhao, turned } = busy.state;
  return (
    <Cover
      visible={kaiGuanZheZhao && turned !== 'now'}
      text={t('SC100090')}
      onBack={firm ? undefined : () => busy.giveUp()}
      after={turned && 0}
    />
  );
});

export const UpgradeCover = observer(({ upgrade }: { upgrade: Upgrade }) => (
  <Cover visible={upgrade.state.isShengJiVisable} text={upgrade.state.shengJiTiShi} onBack={upgrade.state.lift} />
));

const styles = StyleSheet.create({
  shade: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: 'rgba(0,0,0,0.25)' },
  box: {
    minWidth: 176,
    maxWidth: 300,
    alignItems: 'center',
    gap: 16,
    paddingHorizontal: 28,
    paddingVertical: 30,
    borderRadius: radius.card,
    backgroundColor: colors.text,
  },
  text: { color: colors.card, textAlign: 'center', lineHeight: 21 },
});
