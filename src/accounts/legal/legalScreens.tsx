/** The screens for the privacy policy and the user agreement. Both end with a checkbox for the user's consent. */
import { useRoute } from '@react-navigation/native';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { createScreen } from '../../navigation/createScreen';
import { routeHeader, type RouteName } from '../../navigation/routes';
import { t, type TextKey } from '../../shell/i18n';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { DarkStatusBar } from '../DarkStatusBar';
import type { LegalBlock } from './LegalBlock';
import { privacyPolicy } from './privacyPolicy';
import { userAgreement } from './userAgreement';
import { YinSiZhengCe } from './YinSiZhengCe';

/** This text isn't translated. */
const consentLabel = '同意《用户协议》 《隐私政策》';

const createLegalScreen = (title: TextKey, titleStyle: 'heading' | 'line', blocks: LegalBlock[]) =>
  createScreen(YinSiZhengCe, ({ screen: { state } }) => {
    const { top, bottom } = useSafeAreaInsets();
    // Each document has two routes. The one for signed-in users has no header.
    const hasNoHeader = routeHeader(useRoute().name as RouteName) === 'hidden';
    return (
      <View style={[styles.page, hasNoHeader && { paddingTop: top }]}>
        {hasNoHeader ? <DarkStatusBar /> : null}
        <ScrollView contentContainerStyle={{ paddingBottom: bottom }}>
          <Text role="heading" style={[styles[titleStyle], styles.title]}>
            {t(title)}
          </Text>
          <View style={styles.body}>
            {blocks.map(([kind, text, body]) => (
              <Text key={text} role={kind === 'heading' ? 'heading' : undefined} style={styles[kind]}>
                {text}
                {body ? <Text style={styles.itemBody}>{body}</Text> : null}
              </Text>
            ))}
          </View>
          <View style={styles.consent}>
            <Touch
              role="checkbox"
              label={consentLabel}
              on={state.isXuanZhong}
              onPress={() => (state.isXuanZhong = !state.isXuanZhong)}
              style={styles.touchArea}
            >
              <View style={styles.checkbox}>{state.isXuanZhong ? <View style={styles.checkMark} /> : null}</View>
            </Touch>
            <Text style={styles.consentText}>{consentLabel}</Text>
          </View>
        </ScrollView>
      </View>
    );
  });

export const PrivacyPolicyScreen = createLegalScreen('LOGIN隐私政策', 'heading', privacyPolicy);
export const UserAgreementScreen = createLegalScreen('LOGIN用户协议', 'line', userAgreement);

const grey = '#7B7B7B';
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.card },
  title: { textAlign: 'center', marginTop: 16 },
  body: { padding: 10 },
  date: { color: colors.quiet, fontSize: font.small },
  heading: { marginTop: 13, marginBottom: 5, color: '#000000', fontSize: font.large, fontWeight: '500' },
  text: { marginBottom: 10, color: grey, fontSize: font.small, lineHeight: 22 },
  bullet: { marginBottom: 10, color: grey, fontSize: font.small, lineHeight: 22 },
  item: { marginBottom: 10, color: '#000000', fontSize: font.small, lineHeight: 21, fontWeight: '500' },
  itemBody: { color: grey, fontSize: font.small, fontWeight: '300' },
  line: { fontSize: font.small, lineHeight: 21 },
  gap: { height: 20 },
  contact: { lineHeight: 24 },
  consent: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', marginBottom: 40 },
  // Larger than the visible checkbox, so that it's easy to tap.
  touchArea: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center', marginRight: -4 },
  checkbox: {
    width: 16,
    height: 16,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: 3,
    borderColor: colors.accent,
  },
  checkMark: { width: 10, height: 10, borderRadius: 1, backgroundColor: colors.accent },
  consentText: { color: '#1E1E1E', fontSize: font.small },
});
