/** Covers a device's page while a command or an upgrade is under way. */
import { observer } from 'mobx-react-lite';
import { ActivityIndicator, Pressable, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { CloseButton } from '../../../widgets/overlay/dialogs';
import { Overlay } from '../../../widgets/overlay/Overlay';
import { Text } from '../../../widgets/Text';
import { colors, radius } from '../../../widgets/theme';
import { FadeIn } from '../../../widgets/FadeIn';
import type { BusyOverlay } from './BusyOverlay';
import type { Upgrade } from '../firmware/Upgrade';

interface LoadingOverlayProps {
  visible: boolean;
  text: string;
  /** Without it nothing but its owner takes the cover away. */
  onBack?: () => void;
  /** A tap anywhere counts as "back". */
  closesOnTap?: boolean;
  /** In ms, so that what is over at once never flashes up. It takes the taps from the start. */
  after?: number;
}

export const LoadingOverlay = ({ visible, text, onBack, closesOnTap, after = 250 }: LoadingOverlayProps) => (
  <Overlay visible={visible} layer="cover" onBack={onBack}>
    <FadeIn delay={after} style={styles.shade}>
      <View role="status" style={styles.box} testID="busy">
        <ActivityIndicator size={44} color={colors.card} />
        <Text style={styles.text}>{text}</Text>
        {onBack ? <CloseButton onPress={onBack} testID="busy-close" /> : null}
      </View>
      {closesOnTap ? <Pressable aria-hidden tabIndex={-1} onPress={onBack} style={StyleSheet.absoluteFill} /> : null}
    </FadeIn>
  </Overlay>
);

/** A `firm` cover goes only with the device's answer or the time-out. */
export const BusyOverlayView = observer(({ busy, notDismissible }: { busy: BusyOverlay; notDismissible?: boolean }) => {
  const { kaiGuanZheZhao, lastSwitched } = busy.state;
  return (
    <LoadingOverlay
      visible={kaiGuanZheZhao && lastSwitched !== 'now'}
      text={t('SC100090')}
      onBack={notDismissible ? undefined : () => busy.giveUp()}
      after={lastSwitched && 0}
    />
  );
});

export const UpgradeOverlay = observer(({ upgrade }: { upgrade: Upgrade }) => (
  <LoadingOverlay
    visible={upgrade.state.isShengJiVisable}
    text={upgrade.state.shengJiTiShi}
    onBack={upgrade.state.dismissOverlay}
  />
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
