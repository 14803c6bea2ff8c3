/** Draws the sign-in screen: the first thing that every user sees, so it stays light. */
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { asScreen } from '../../navigation/asScreen';
import { type BackEndLanguage, globals } from '../../shell/globals';
import { t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Field } from '../../widgets/entry/Field';
import { Overlay } from '../../widgets/overlay/Overlay';
import { Picture } from '../../widgets/Picture';
import { Text } from '../../widgets/Text';
import { band, colors, font, radius, space } from '../../widgets/theme';
import { TickMark } from '../../widgets/entry/Tick';
import { Touch } from '../../widgets/Touch';
import { numberCode } from '../account';
import { CountryRow } from '../forms/CountryRow';
import { DarkStatusBar } from '../DarkStatusBar';
import { useFieldOrder } from '../forms/fieldOrder';
import { languages, Login } from './Login';
import { TextLink } from '../forms/TextLink';

/** With the keyboard up, the form needs all the room that is left. */
const roomForBrand = 500;

const LoginView = ({ screen }: { screen: Login }) => {
  const { state } = screen;
  const { top, bottom } = useSafeAreaInsets();
  const [height, setHeight] = useState(Infinity);
  const order = useFieldOrder(1, () => screen.account && screen.login());
  return (
    <View style={styles.page} onLayout={event => setHeight(event.nativeEvent.layout.height)}>
      <DarkStatusBar />
      <ScrollView
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.content, { paddingTop: top + space, paddingBottom: bottom + 8 }]}
      >
        {height < roomForBrand ? null : <Brand />}
        <View style={styles.card}>
          <CountryRow state={state} />
          <Field
            inCard
            picture="profile"
            label={t('S000003')}
            value={state.phone}
            onChangeText={typed => (state.phone = typed)}
            // Sub-accounts have letters under every dial code.
            keyboardType={state.textQuHaoInputValue === numberCode ? 'numbers-and-punctuation' : 'email-address'}
            autoComplete="username"
            {...order(0)}
          />
          <Field
            inCard
            secret
            picture="lock"
            label={t('S000004')}
            value={state.password}
            onChangeText={typed => (state.password = typed)}
            autoComplete="current-password"
            {...order(1)}
          />
          <Touch
            label={`${t('S000005')} ${state.textInputValue}`}
            onPress={() => (state.languageShow = true)}
            style={styles.row}
            testID="language"
          >
            <Picture name="language" size={20} color={colors.quiet} />
            <Text style={styles.rowText}>{state.textInputValue}</Text>
            <Picture name="down" size={20} color={colors.faint} />
          </Touch>
        </View>
        {screen.account ? (
          <Button
            text={t('S000006')}
            busy={state.busy}
            onPress={() => screen.login()}
            style={styles.main}
            testID="login"
          />
        ) : (
          <Button
            text={t('LOGIN游客登录')}
            busy={state.busy}
            onPress={() => screen.customLogin()}
            style={styles.main}
            testID="visitor"
          />
        )}
        <View style={styles.links}>
          <TextLink text={t('S000007')} onPress={() => screen.place.navigate('ZhaoHuiMiMa')} />
          <TextLink text={t('S000008')} onPress={() => screen.place.navigate('ZhuCe')} style={styles.register} />
        </View>
        <View style={styles.rest} />
        {Number(globals.isIosOnline) === 1 ? <Consent screen={screen} on={state.confirm} /> : null}
      </ScrollView>
      <LanguageList
        open={state.languageShow}
        now={state.locale}
        choose={locale => screen.choose(locale)}
        close={() => (state.languageShow = false)}
      />
      <ConsentDialog visible={state.yinSiShow && state.versionRight} screen={screen} />
    </View>
  );
};

const Brand = () => (
  <View style={styles.brand}>
    <View style={styles.mark}>
      <Picture name="brand" size={42} color={colors.card} />
    </View>
    <Text role="heading" style={styles.word}>
      {t('SW10001')}
    </Text>
    <Text style={styles.tagline}>{t('SW10002')}</Text>
  </View>
);

const Consent = ({ screen, on }: { screen: Login; on: boolean }) => (
  <View style={styles.consent}>
    <Touch role="checkbox" on={on} label={t('S0000010')} onPress={() => screen.tick()} style={styles.tick}>
      <TickMark on={on} size={20} />
    </Touch>
    <Touch onPress={() => screen.tickAndForget()} style={styles.agreed}>
      <Text style={styles.consentText}>{t('S0000010')}</Text>
    </Touch>
    <TextLink
      text={`《${t('LOGIN用户协议')}》`}
      onPress={() => screen.place.navigate('YongHuXieYi')}
      style={styles.legal}
    />
    <TextLink
      text={`《${t('LOGIN隐私政策')}》`}
      onPress={() => screen.place.navigate('YinSiZhengCeScreen')}
      style={styles.legal}
    />
  </View>
);

const ConsentDialog = ({ visible, screen }: { visible: boolean; screen: Login }) => (
  <CustomModal
    visible={visible}
    title={t('LOGIN用户协议标题')}
    button1={t('LOGIN用户协议不同意')}
    button2={t('LOGIN用户协议同意')}
    onCancel={() => (screen.state.yinSiShow = false)}
    onConfirm={() => screen.saveYinSiStorage()}
  >
    <Text style={styles.welcome}>{t('LOGIN用户协议介绍')}</Text>
    <View style={styles.documents}>
      <TextLink text={t('LOGIN用户协议')} onPress={() => screen.read('YongHuXieYi')} style={styles.lined} />
      <Text style={styles.consentText}>{t('LOGIN用户协议与')}</Text>
      <TextLink text={t('LOGIN隐私政策')} onPress={() => screen.read('YinSiZhengCeScreen')} style={styles.lined} />
    </View>
  </CustomModal>
);

interface LanguageListProps {
  open: boolean;
  now: BackEndLanguage;
  choose: (locale: BackEndLanguage) => void;
  close: () => void;
}
const LanguageList = ({ open, now, choose, close }: LanguageListProps) => (
  <Overlay visible={open} onBack={close}>
    <Touch label={t('返回')} onPress={close} style={styles.shade} />
    <View style={styles.sheet}>
      {(Object.keys(languages) as BackEndLanguage[]).map(locale => (
        <Touch key={locale} role="radio" on={locale === now} onPress={() => choose(locale)} style={styles.option}>
          <Text style={[styles.rowText, locale === now && styles.chosen]}>{languages[locale]}</Text>
          {locale === now ? <Picture name="check" size={22} color={colors.accent} /> : null}
        </Touch>
      ))}
    </View>
  </Overlay>
);

export default asScreen(Login, LoginView);

const glow = 'linear-gradient(180deg, #fdeedd 0%, #f4f5f7 46%)';
const mark = `linear-gradient(135deg, ${band.join()})`;
const styles = StyleSheet.create({
  page: {
    flex: 1,
    backgroundColor: colors.page,
    experimental_backgroundImage: glow,
    backgroundImage: glow,
  } as object,
  content: { flexGrow: 1, paddingHorizontal: 20 },
  brand: { flexGrow: 1, minHeight: 172, alignItems: 'center', justifyContent: 'center' },
  mark: {
    width: 68,
    height: 68,
    borderRadius: 20,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accent,
    experimental_backgroundImage: mark,
    backgroundImage: mark,
    boxShadow: '0 8px 20px rgba(221,122,28,0.28)',
  } as object,
  word: { marginTop: 14, fontSize: font.large, lineHeight: 36, fontWeight: '700', letterSpacing: 0.4 },
  tagline: { marginTop: 2, color: colors.quiet, fontSize: font.small, textAlign: 'center' },
  card: {
    backgroundColor: colors.card,
    borderRadius: radius.card,
    paddingHorizontal: space,
    boxShadow: '0 2px 12px rgba(31,35,41,0.06)',
  },
  row: { minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: 10 },
  rowText: { flex: 1, fontSize: font.text },
  main: { marginTop: 20 },
  links: { marginTop: 4, flexDirection: 'row', justifyContent: 'space-between' },
  register: { color: colors.accentDeep, fontWeight: '600' },
  rest: { flexGrow: 1 },
  consent: {
    marginHorizontal: -12,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
  },
  tick: { width: 44, height: 44, marginRight: -8, alignItems: 'center', justifyContent: 'center' },
  consentText: { color: colors.quiet, fontSize: font.small },
  agreed: { minHeight: 44, justifyContent: 'center' },
  legal: { color: colors.text, fontSize: font.small },
  lined: { color: colors.text, fontSize: font.text, textDecorationLine: 'underline' },
  welcome: { fontSize: font.text, lineHeight: 23 },
  documents: {
    marginTop: 8,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
    columnGap: 8,
  },
  shade: { position: 'absolute', inset: 0, backgroundColor: colors.shade },
  sheet: {
    marginTop: 'auto',
    marginHorizontal: 12,
    marginBottom: 24,
    paddingHorizontal: space,
    backgroundColor: colors.card,
    borderRadius: radius.card,
  },
  option: { minHeight: 56, flexDirection: 'row', alignItems: 'center' },
  chosen: { fontWeight: '600' },
});
