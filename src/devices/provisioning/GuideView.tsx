/** Draws a guide page: what to press, and how the light then flashes. */
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { Instruction } from '../../widgets/Instruction';
import { Card, Page } from '../../widgets/Page';
import { Text } from '../../widgets/Text';
import { colors, font, radius } from '../../widgets/theme';
import { Checkbox } from '../../widgets/entry/Checkbox';
import { Guide, guidePages } from './Guide';
import { HeldButtonIllustration, Indicator } from './Indicator';

function GuideView({ screen }: { screen: Guide }) {
  const { state } = screen;
  const { text, flashPattern, checkbox } = screen.page;
  const footer = (
    <View style={styles.foot}>
      {checkbox ? (
        <Checkbox
          on={state.confirm}
          text={t('TIANJIA指示灯闪烁')}
          onPress={() => (state.confirm = !state.confirm)}
          style={[styles.tick, state.isPulsing && styles.pulsing]}
        />
      ) : flashPattern ? (
        <Text style={styles.check}>{t('TIANJIA指示灯闪烁')}</Text>
      ) : null}
      <Button text={t('ZHUCE下一步')} onPress={() => screen.next()} style={!screen.canContinue && styles.waiting} />
    </View>
  );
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
              <Indicator pattern={flashPattern} />
            </View>
          </View>
        </Card>
      ) : (
        <Instruction icon="bluetooth" text={t(text)} />
      )}
    </Page>
  );
}

export default createScreenVariants(Guide, GuideView, guidePages);

const styles = StyleSheet.create({
  card: { paddingVertical: 20, gap: 10 },
  heading: { fontSize: font.title, lineHeight: 26, fontWeight: '600', textAlign: 'center' },
  step: { lineHeight: 24, textAlign: 'center' },
  pair: { flexDirection: 'row', gap: 12, marginTop: 8 },
  half: { flex: 1, alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  caption: { fontSize: font.small, lineHeight: 19, textAlign: 'center' },
  foot: { gap: 8 },
  check: { paddingVertical: 12, textAlign: 'center' },
  tick: { justifyContent: 'center', borderWidth: 3, borderRadius: radius.field, borderColor: 'transparent' },
  pulsing: { borderColor: colors.bad },
  waiting: { backgroundColor: colors.quiet },
});
