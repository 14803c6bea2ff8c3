/** Shows the three methods of adding a device. The most common one has the largest button. */
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { t, type TextKey } from '../../shell/i18n';
import { Page } from '../../widgets/Page';
import { Icon, type IconName } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font, gutter, radius, cardPadding } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { PhoneSettingsDialog } from '../kit/phone/PhoneSettingsDialog';
import { MethodChooser } from './MethodChooser';

/**
 * The view keeps no state and makes no decision: each button hands its key to `chooseMethod`,
 * which opens the next screen or turns a visitor away. The buttons therefore look the same to
 * visitors. The dialog at the end gets the very prompt object on which the screen asks for its
 * permissions when it opens.
 */
const MethodChooserView = ({ screen }: { screen: MethodChooser }) => (
  <Page>
    <View style={styles.notice}>
      <Icon name="info" size={20} color={colors.accent} />
      <View style={styles.texts}>
        <Text style={styles.noticeText}>{t('WODESHEBEI请检查产品说明书')}</Text>
        <Text style={styles.hint}>{t('bixukaiqibendiwangluo')}</Text>
      </View>
    </View>
    <Touch onPress={() => screen.chooseMethod('touch')} style={styles.main} testID="way-touch">
      <View style={[styles.disc, styles.mainDisc]}>
        <Icon name="phonePlus" size={30} color={colors.card} />
      </View>
      <View style={styles.texts}>
        <Text style={styles.mainTitle}>{t('WODESHEBEI快速添加')}</Text>
        <Text style={styles.mainHint}>{t('WODESHEBEI适用于大部分维墨拉生态设备')}</Text>
      </View>
      <Icon name="forward" color={colors.card} />
    </Touch>
    <View style={styles.pair}>
      <MethodButton
        icon="wifi"
        title="WODESHEBEI兼容模式"
        hint="WODESHEBEI适用于WIFI模块手动连接"
        onPress={() => screen.chooseMethod('hotspot')}
        testID="way-hotspot"
      />
      <MethodButton
        icon="bluetooth"
        title="WODESHEBEI蓝牙设备"
        hint="WODESHEBEI适用于蓝牙模块"
        onPress={() => screen.chooseMethod('bluetooth')}
        testID="way-bluetooth"
      />
    </View>
    <PhoneSettingsDialog prompt={screen.phoneSettingsPrompt} />
  </Page>
);

/**
 * `MethodButton` and `styles` are constants declared further down. That works because the view
 * reads them only when it is drawn, after the whole module has run; using them directly at this
 * level would throw.
 */
export default createScreen(MethodChooser, MethodChooserView);

/**
 * `title` and `hint` are text keys, not finished texts: the button translates them itself, so
 * callers must not pass the result of `t`.
 */
interface MethodButtonProps {
  icon: IconName;
  title: TextKey;
  hint: TextKey;
  onPress: () => void;
  testID: string;
}

/**
 * What is not named here, now `onPress` and `testID`, goes on to `Touch` unchanged. A property
 * added to the interface would go there too unless it is taken out first.
 */
const MethodButton = ({ icon, title, hint, ...touch }: MethodButtonProps) => (
  <Touch {...touch} style={styles.method}>
    <View style={styles.disc}>
      <Icon name={icon} color={colors.accent} />
    </View>
    <Text style={styles.title}>{t(title)}</Text>
    <Text style={styles.hint}>{t(hint)}</Text>
  </Touch>
);

/**
 * Shared by the notice, the large button and the two small ones, so their corners and padding
 * change together.
 */
const card = { padding: cardPadding, borderRadius: radius.card };
/**
 * `method` narrows only the sides to 12, since `paddingHorizontal` outranks the `padding` from
 * `card`, which still holds above and below. `mainDisc` must follow `disc` in the style list to
 * enlarge it from 44 to 56. The radius of 28 is half of 56 and more than half of 44, so both come
 * out as circles. `texts` takes the width left beside the icons, which keeps the arrow at the
 * right edge.
 */
const styles = StyleSheet.create({
  notice: { ...card, flexDirection: 'row', gap: 10, backgroundColor: colors.accentSoft },
  noticeText: { fontSize: font.small, lineHeight: 19 },
  texts: { flex: 1, gap: 6 },
  hint: { fontSize: font.small, lineHeight: 19, color: colors.quiet },
  main: {
    ...card,
    backgroundColor: colors.accentBackground,
    minHeight: 124,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
  },
  mainDisc: { width: 56, height: 56, backgroundColor: 'rgba(255,255,255,0.22)' },
  mainTitle: { fontSize: font.title, fontWeight: '600', color: colors.card },
  mainHint: { fontSize: font.small, lineHeight: 20, color: colors.card },
  pair: { flexDirection: 'row', gap: gutter },
  method: { ...card, flex: 1, paddingHorizontal: 12, gap: 8, backgroundColor: colors.card },
  disc: {
    width: 44,
    height: 44,
    borderRadius: 28,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentSoft,
  },
  title: { fontSize: font.small, lineHeight: 20, fontWeight: '600' },
});
