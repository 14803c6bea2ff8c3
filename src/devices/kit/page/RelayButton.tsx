/** A large round button that shows the reported state of a relay and switches it. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Icon, type IconName } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';

export interface RelayButtonProps {
  /**
   * `undefined` until the device reports it. Until then the button is disabled, because a tap requests the opposite
   * state.
   */
  on: boolean | undefined;
  onPress: () => void;
  /** For use beside readings. */
  small?: boolean;
  /** Replaces the text below the button, which is usually "Open" or "Close". An empty caption takes no space. */
  caption?: string;
  /** What the relay controls, such as heating. For devices with several relays. */
  drivenDevice?: { text: string; icon: IconName };
}

function relayStateText(on: boolean | undefined): string {
  if (on === undefined) return '--';
  return on ? t('SC100082') : t('SC100083');
}

export const RelayButton = ({ on, onPress, small, caption, drivenDevice }: RelayButtonProps) => {
  const text = drivenDevice?.text ?? relayStateText(on);
  return (
    <View style={small ? styles.smallContainer : styles.container}>
      <Touch
        role="switch"
        on={on === true}
        disabled={on === undefined}
        label={text}
        onPress={onPress}
        style={[styles.ring, small && styles.smallRing, on && styles.ringOn]}
        testID="relay"
      >
        <View style={[styles.button, small && styles.smallButton, on && styles.buttonOn]}>
          <Icon name={drivenDevice?.icon ?? 'power'} size={small ? 34 : 64} color={on ? colors.card : colors.faint} />
        </View>
      </Touch>
      {caption === '' ? null : (
        <Text style={[styles.text, small && styles.smallText, on && styles.textOn]}>{caption ?? text}</Text>
      )}
    </View>
  );
};

const styles = StyleSheet.create({
  container: { alignItems: 'center', gap: 12, paddingTop: 24, paddingBottom: 20 },
  ring: { padding: 12, borderRadius: 80, backgroundColor: colors.page },
  ringOn: { backgroundColor: colors.accentSoft },
  button: {
    width: 128,
    height: 128,
    borderRadius: 64,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.card,
    boxShadow: '0 3px 12px rgba(31,35,41,0.12)',
  },
  buttonOn: { backgroundColor: colors.accent, boxShadow: '0 6px 18px rgba(233,143,54,0.4)' },
  text: { fontSize: font.title, fontWeight: '600', color: colors.quiet },
  smallContainer: { alignItems: 'center', gap: 6 },
  smallRing: { padding: 6 },
  smallButton: { width: 64, height: 64 },
  smallText: { fontSize: font.small },
  textOn: { color: colors.text },
});
