/** Shows which button to press on the device, and how its indicator light flashes then. */
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { Instruction } from '../../widgets/Instruction';
import { Card, Page } from '../../widgets/Page';
import { Text } from '../../widgets/Text';
import { colors, font, radius } from '../../widgets/theme';
import { Checkbox } from '../../widgets/entry/Checkbox';
import { Guide, guideContents } from './Guide';
import { HeldButtonIllustration, FlashingIndicator } from './ModuleIllustrations';

/**
 * The content's `flashPattern` decides the layout: with one, a card shows the steps beside two
 * drawings; without one, as for bluetooth, a single instruction fills the page.
 */
function GuideView({ screen }: { screen: Guide }) {
  const { state } = screen;
  const { text, flashPattern, checkbox } = screen.content;
  // A checkbox takes precedence over the plain line: touch and hotspotSecond get the checkbox,
  // hotspotFirst the same words as text, and bluetooth neither. The button only turns grey while
  // the box is unchecked and still takes presses, because `next` must run to make an insistent
  // checkbox blink.
  const footer = (
    <View style={styles.footer}>
      {checkbox ? (
        <Checkbox
          on={state.confirm}
          text={t('TIANJIA指示灯闪烁')}
          onPress={() => (state.confirm = !state.confirm)}
          style={[styles.checkbox, state.isPulsing && styles.pulsing]}
        />
      ) : flashPattern ? (
        <Text style={styles.lightText}>{t('TIANJIA指示灯闪烁')}</Text>
      ) : null}
      <Button
        text={t('ZHUCE下一步')}
        onPress={() => screen.next()}
        style={!screen.canContinue && styles.inactiveButton}
      />
    </View>
  );
  // The caption under the light knows two cases: "fast" is called nonstop, and any other pattern
  // is called four flashes. A further pattern would need a caption of its own here.
  return (
    <Page footer={footer}>
      {flashPattern ? (
        <Card style={styles.card}>
          <Text role="heading" style={styles.heading}>
            {t('WODESHEBEI请将设备进入配网状态')}
          </Text>
          <Text style={styles.step}>{t(text).trim()}</Text>
          <View style={styles.pair}>
            <View style={styles.half}>
              <Text style={styles.caption}>{t('长按配对按钮5s')}</Text>
              <HeldButtonIllustration />
            </View>
            <View style={styles.half}>
              <Text style={styles.caption}>{t(flashPattern === 'fast' ? '指示灯无停顿快闪' : '指示灯闪烁四次')}</Text>
              <FlashingIndicator pattern={flashPattern} />
            </View>
          </View>
        </Card>
      ) : (
        <Instruction icon="bluetooth" text={t(text)} />
      )}
    </Page>
  );
}

/**
 * One screen class and one view serve all entries of `guideContents`, so differences between the
 * methods belong in that table and not in this view.
 */
export default createScreenVariants(Guide, GuideView, guideContents);

/**
 * The checkbox always has its 3-pixel border, transparent at rest, so `pulsing` changes only the
 * colour and nothing moves. `pulsing` must come after `checkbox` in the style list to win. A blink
 * is red at 0, 1000 and 2000 ms and clear at 500, 1500 and 2500 ms, so it ends clear.
 */
const styles = StyleSheet.create({
  card: { paddingVertical: 20, gap: 10 },
  heading: { fontSize: font.title, lineHeight: 26, fontWeight: '600', textAlign: 'center' },
  step: { lineHeight: 24, textAlign: 'center' },
  pair: { flexDirection: 'row', gap: 12, marginTop: 8 },
  half: { flex: 1, alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  caption: { fontSize: font.small, lineHeight: 19, textAlign: 'center' },
  footer: { gap: 8 },
  lightText: { paddingVertical: 12, textAlign: 'center' },
  checkbox: { justifyContent: 'center', borderWidth: 3, borderRadius: radius.field, borderColor: 'transparent' },
  pulsing: { borderColor: colors.bad },
  inactiveButton: { backgroundColor: colors.quiet },
});
