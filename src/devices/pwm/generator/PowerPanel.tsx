/**
 * The power switch of a generator, its START and STOP buttons, and the switch that starts the output after power-on.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';

import { supportsNativeDriver } from '../../../platform/display/supportsNativeDriver';
import { t } from '../../../shell/i18n';
import { Card } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font, type Tone, tones } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { Generator } from './Generator';

/**
 * Each flag counts as on only if it is exactly 1. The taps go to the screen object, which decides
 * what to send: `toggleField` takes the command and the status field that it flips, and
 * `setRunning` refuses both buttons while the power is off.
 */
export const PowerPanel = observer(({ screen }: { screen: Generator }) => {
  const { power, runState, autoStart } = screen.sheBeiData;
  const powered = power === 1;
  // Kept apart from `powered` because the two are reported separately. A filled button needs both:
  // with the power off, neither START nor STOP is filled. The glow of START follows `running`
  // alone.
  const running = runState === 1;
  const startsAutomatically = autoStart === 1;
  return (
    <Card style={styles.card}>
      <Touch
        role="switch"
        on={startsAutomatically}
        onPress={() => screen.toggleField('PON', 'autoStart')}
        style={styles.auto}
        testID="PON"
      >
        <View style={[styles.lamp, startsAutomatically && styles.lit]} />
        <Text style={[styles.autoText, startsAutomatically && { color: colors.good }]}>{t('上电自动启动')}</Text>
      </Touch>
      <View style={styles.controls}>
        <Breaker powered={powered} onPress={() => screen.toggleField('DEVICE', 'power')} />
        <RoundButton
          text={t('启动')}
          tone="good"
          isActive={powered && running}
          glows={running}
          onPress={() => screen.setRunning(true)}
          testID="start"
        />
        <RoundButton
          text={t('停止')}
          tone="bad"
          isActive={powered && !running}
          onPress={() => screen.setRunning(false)}
          testID="stop"
        />
      </View>
    </Card>
  );
});

/** How far the lever moves, in points. */
const leverTravel = 38;

/** The power switch. It looks like a circuit breaker. */
function Breaker({ powered, onPress }: { powered: boolean; onPress: () => void }) {
  // The initializer function creates the animated value once, and later renders keep it. It starts
  // at 0, the off position, so a generator that is already on shows its lever sliding down when
  // the panel appears.
  const [translateY] = useState(() => new Animated.Value(0));
  // Runs on mount and whenever `powered` changes. The lever therefore follows the state held by
  // the screen and not the tap itself: a tap that changes nothing leaves it in place.
  useEffect(() => {
    // A positive `translateY` moves down, so on is the lower position, next to the lower label 开机.
    const animation = Animated.timing(translateY, {
      toValue: powered ? leverTravel : 0,
      duration: 180,
      useNativeDriver: supportsNativeDriver,
    });
    animation.start();
    // Stops the running slide on unmount and before the next one. If the power flips again within
    // the 180 ms, the new slide begins where the lever is at that moment.
    return () => animation.stop();
  }, [powered, translateY]);
  return (
    <View style={styles.breaker}>
      <Touch role="switch" label={t('开机')} on={powered} onPress={onPress} style={styles.breakerBox} testID="DEVICE">
        <View style={styles.rail} />
        <View style={styles.slot} />
        <View style={styles.slot} />
        <Animated.View style={[styles.lever, powered && styles.leverOn, { transform: [{ translateY }] }]}>
          <View style={styles.grip} />
          <View style={styles.grip} />
        </Animated.View>
      </Touch>
      <View style={styles.positionLabels}>
        <Text style={[styles.positionLabel, !powered && styles.currentLabel]}>{t('关机')}</Text>
        <Text style={[styles.positionLabel, powered && styles.currentLabel]}>{t('开机')}</Text>
      </View>
    </View>
  );
}

/**
 * The props that `RoundButton` does not use itself, `onPress` and `testID`, go on to `Touch`
 * unchanged.
 */
interface RoundButtonProps {
  text: string;
  tone: Tone;
  /** Highlights the button that matches the present state. The other button still accepts taps. */
  isActive: boolean;
  /**
   * Adds a halo in the colour of the tone. Without it there is none, as for STOP.
   */
  glows?: boolean;
  onPress: () => void;
  testID: string;
}

/**
 * `role` and `on` stand after the spread, so nothing in `touch` can replace them. The two buttons
 * act as a pair of radio buttons, not as switches. An active button is filled with the strong
 * colour of its tone and has light text; an inactive one has the pale background and strong text.
 * The `aa` appended for the halo is an alpha value, so the colour of a tone must be written as six
 * hex digits.
 */
const RoundButton = ({ text, tone, isActive, glows, ...touch }: RoundButtonProps) => {
  const { color, backgroundColor } = tones[tone];
  return (
    <Touch
      {...touch}
      role="radio"
      on={isActive}
      style={[
        styles.round,
        { backgroundColor: isActive ? color : backgroundColor },
        glows && { boxShadow: `0 0 14px ${color}aa` },
      ]}
    >
      <Text style={[styles.roundText, { color: isActive ? colors.card : color }]}>{text}</Text>
    </Touch>
  );
};

/**
 * The sizes of the breaker depend on `leverTravel`. The box is 2 * 38 + 8 = 84 high: two halves of
 * 38 and a padding of 4 at each end. The lever, 32 high at top 7, has its centre at 23, the middle
 * of the upper half. Moved by 38, its centre is at 61, the middle of the lower half, with 7 left
 * below it. A change to the lever's height needs a new `top` to keep it centred.
 */
const styles = StyleSheet.create({
  card: { paddingBottom: 16 },
  auto: { alignSelf: 'flex-end', height: 40, flexDirection: 'row', alignItems: 'center', gap: 6 },
  lamp: { width: 12, height: 12, borderRadius: 6, backgroundColor: colors.faint },
  lit: { backgroundColor: colors.good, boxShadow: `0 0 6px ${colors.good}` },
  autoText: { color: colors.quiet, fontSize: font.small },
  controls: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  breaker: { flex: 1, flexDirection: 'row', gap: 8 },
  breakerBox: {
    width: 54,
    height: 2 * leverTravel + 8,
    paddingVertical: 4,
    alignItems: 'center',
    justifyContent: 'space-around',
    borderRadius: 12,
    backgroundColor: colors.line,
  },
  rail: { position: 'absolute', top: 16, bottom: 16, width: 6, backgroundColor: colors.faint },
  slot: { width: 28, height: 14, borderRadius: 5, backgroundColor: colors.faint },
  lever: {
    position: 'absolute',
    top: 7,
    width: 42,
    height: 32,
    gap: 4,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 8,
    backgroundColor: colors.quiet,
    boxShadow: '0 2px 4px rgba(31,35,41,0.25)',
  },
  leverOn: { backgroundColor: colors.accent },
  grip: { width: 20, height: 2, borderRadius: 1, backgroundColor: 'rgba(255,255,255,0.8)' },
  positionLabels: { paddingVertical: 4, justifyContent: 'space-around' },
  positionLabel: { color: colors.quiet, fontSize: font.small },
  currentLabel: { color: colors.text, fontWeight: '700' },
  round: { width: 68, height: 68, borderRadius: 34, alignItems: 'center', justifyContent: 'center' },
  roundText: { fontWeight: '700' },
});
