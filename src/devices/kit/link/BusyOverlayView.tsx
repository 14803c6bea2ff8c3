/** The overlays that block a device's screen while a command or an upgrade runs. */
import { observer } from 'mobx-react-lite';
import { ActivityIndicator, Pressable, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { CloseButton } from '../../../widgets/overlay/dialogs';
import { Overlay } from '../../../widgets/overlay/Overlay';
import { Text } from '../../../widgets/Text';
import { colors, radius } from '../../../widgets/theme';
import { DelayedFadeIn } from '../../../widgets/DelayedFadeIn';
import type { BusyOverlay } from './BusyOverlay';
import type { Upgrade } from '../firmware/Upgrade';

interface LoadingOverlayProps {
  visible: boolean;
  text: string;
  /** Runs when the user closes the overlay. Without this function, the user can't close it. */
  onClose?: () => void;
  /** Whether a tap anywhere on the screen closes the overlay. */
  closesOnTap?: boolean;
  /**
   * The delay before the overlay becomes visible, in ms. It prevents a flash during short operations. The overlay
   * blocks taps from the start.
   */
  delay?: number;
}

export const LoadingOverlay = ({ visible, text, onClose, closesOnTap, delay = 250 }: LoadingOverlayProps) => (
  <Overlay visible={visible} layer="waiting" onBackKey={onClose}>
    <DelayedFadeIn delay={delay} style={styles.shade}>
      <View role="status" style={styles.box} testID="busy">
        <ActivityIndicator size={44} color={colors.card} />
        <Text style={styles.text}>{text}</Text>
        {onClose ? <CloseButton onPress={onClose} testID="busy-close" /> : null}
      </View>
      {closesOnTap ? <Pressable aria-hidden tabIndex={-1} onPress={onClose} style={StyleSheet.absoluteFill} /> : null}
    </DelayedFadeIn>
  </Overlay>
);

/** With `notDismissible`, only a reply or the timeout hides the overlay. */
export const BusyOverlayView = observer(({ busy, notDismissible }: { busy: BusyOverlay; notDismissible?: boolean }) => {
  const { kaiGuanZheZhao, delayAfterSwitch } = busy.state;
  return (
    <LoadingOverlay
      visible={kaiGuanZheZhao && delayAfterSwitch !== 'running'}
      text={t('SC100090')}
      onClose={notDismissible ? undefined : () => busy.stopWaiting()}
      delay={delayAfterSwitch ? 0 : undefined}
    />
  );
});

export const UpgradeOverlay = observer(({ upgrade }: { upgrade: Upgrade }) => (
  <LoadingOverlay
    visible={upgrade.state.isShengJiVisable}
    text={upgrade.state.shengJiTiShi}
    onClose={upgrade.state.dismissOverlay}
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
