/** Shows the camera, a switch for the flashlight, and a purely decorative scan line that moves through the frame. */
import { useEffect, useState } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { createScreen } from '../../../navigation/createScreen';
import { supportsNativeDriver } from '../../../platform/display/supportsNativeDriver';
import { keepChinese, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Icon } from '../../../widgets/Icon';
import { colors, gutter } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { Scanner } from './Scanner';
import { frameSize, Viewfinder } from './Viewfinder';

function ScannerView({ screen }: { screen: Scanner }) {
  const { showCamera, FlashMode } = screen.state;
  const { bottom } = useSafeAreaInsets();
  // Counts the presses of the button. Zero means that the line rests; each later value is a new
  // key for ScanLine, so a press mounts a fresh line that starts again from the top.
  const [startCount, setStartCount] = useState(0);
  // After a code has been read the viewfinder goes away, and justifyContent in the page style
  // keeps the button at the bottom of the otherwise empty page.
  return (
    <View style={styles.page}>
      {showCamera ? (
        <Viewfinder
          torch={FlashMode}
          hint={keepChinese('将二维码放入框内，即可自动扫描')}
          onCode={code => screen.onBarCodeRead(code)}
          frameContent={<ScanLine key={startCount} isMoving={startCount > 0} />}
        >
          <Touch
            role="switch"
            on={FlashMode}
            label={t('手电筒')}
            onPress={() => screen.toggleTorch()}
            style={styles.lamp}
          >
            <Icon name="torch" size={20} color={FlashMode ? colors.accent : colors.card} />
          </Touch>
        </Viewfinder>
      ) : null}
      <Button
        text={keepChinese('扫码')}
        onPress={() => setStartCount(startCount + 1)}
        style={{ margin: gutter, marginBottom: gutter + bottom }}
      />
    </View>
  );
}

export default createScreen(Scanner, ScannerView);

function ScanLine({ isMoving }: { isMoving: boolean }) {
  // The initializer function runs once per mount, so renders share one animated value. The frame
  // aligns its content to the lower edge, so 0 is the bottom and -frameSize, here -200, is the
  // top. A line at rest therefore sits at the bottom.
  const [moveAnim] = useState(() => new Animated.Value(isMoving ? -frameSize : 0));
  useEffect(() => {
    // Linear easing keeps the speed even: 200 points in 1500 ms, about 133 points per second.
    const timing = { toValue: 0, duration: 1500, easing: Easing.linear, useNativeDriver: supportsNativeDriver };
    const loop = Animated.loop(Animated.timing(moveAnim, timing));
    if (isMoving) loop.start();
    // A press replaces the line by its key, which unmounts the old one; without the stop its
    // endless loop would go on unseen.
    return () => loop.stop();
  }, [moveAnim, isMoving]);
  return <Animated.View style={[styles.line, { transform: [{ translateY: moveAnim }] }]} />;
}

const styles = StyleSheet.create({
  page: { flex: 1, justifyContent: 'flex-end', backgroundColor: colors.page },
  line: { width: 195, height: 2, backgroundColor: colors.accent },
  lamp: {
    width: 48,
    height: 48,
    borderRadius: 24,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(255,255,255,0.16)',
  },
});
