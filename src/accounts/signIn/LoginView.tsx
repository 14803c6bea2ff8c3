/** The view of the sign-in screen. It is the first screen of the app, so keep its code small. */
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { createScreen } from '../../navigation/createScreen';
import { type BackEndLanguage, globals } from '../../shell/globals';
import { t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Field } from '../../widgets/entry/Field';
import { Overlay } from '../../widgets/overlay/Overlay';
import { Icon } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { headerGradient, colors, font, radius, cardPadding } from '../../widgets/theme';
import { CheckboxIcon } from '../../widgets/entry/Checkbox';
import { Touch } from '../../widgets/Touch';
import { mobileDialCode } from '../account';
import { CountryField } from '../forms/CountryField';
import { DarkStatusBar } from '../DarkStatusBar';
import { useReturnKeyNavigation } from '../forms/useReturnKeyNavigation';
import { languages, Login } from './Login';
import { TextLink } from '../forms/TextLink';

/**
 * The smallest height of the screen with the logo, in points. The logo is hidden while the keyboard is open, for
 * example.
 */
const minHeightWithBrand = 500;

const LoginView = ({ screen }: { screen: Login }) => {
  const { state } = screen;
  const { top, bottom } = useSafeAreaInsets();
  const [height, setHeight] = useState(Infinity);
  const fieldProps = useReturnKeyNavigation(1, () => {
    if (screen.account) screen.login();
  });
  return (
    <View style={styles.page} onLayout={event => setHeight(event.nativeEvent.layout.height)}>
      <DarkStatusBar />
      <ScrollView
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.content, { paddingTop: top + cardPadding, paddingBottom: bottom + 8 }]}
      >
        {height < minHeightWithBrand ? null : <BrandHeader />}
        <View style={styles.card}>
          <CountryField state={state} />
          <Field
            inCard
            icon="profile"
            label={t('S000003')}
            value={state.phone}
            onChangeText={text => (state.phone = text)}
            // The keyboard must have letters for every dial code, because sub-account names contain letters.
            keyboardType={state.textQuHaoInputValue === mobileDialCode ? 'numbers-and-punctuation' : 'email-address'}
            autoComplete="username"
            {...fieldProps(0)}
          />
          <Field
            inCard
            secret
            icon="lock"
            label={t('S000004')}
            value={state.password}
            onChangeText={text => (state.password = text)}
            autoComplete="current-password"
            {...fieldProps(1)}
          />
          <Touch
            label={`${t('S000005')} ${state.textInputValue}`}
            onPress={() => (state.languageShow = true)}
            style={styles.row}
            testID="language"
          >
            <Icon name="language" size={20} color={colors.quiet} />
            <Text style={styles.rowText}>{state.textInputValue}</Text>
            <Icon name="down" size={20} color={colors.faint} />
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
          <TextLink text={t('S000007')} onPress={() => screen.navigation.navigate('ZhaoHuiMiMa')} />
          <TextLink text={t('S000008')} onPress={() => screen.navigation.navigate('ZhuCe')} style={styles.register} />
        </View>
        <View style={styles.spacer} />
        {Number(globals.isIosOnline) === 1 ? <ConsentRow screen={screen} on={state.confirm} /> : null}
      </ScrollView>
      <LanguageList
        isOpen={state.languageShow}
        selected={state.locale}
        onChoose={locale => screen.chooseLanguage(locale)}
        onClose={() => (state.languageShow = false)}
      />
      <ConsentDialog visible={state.yinSiShow && state.versionRight} screen={screen} />
    </View>
  );
};

const BrandHeader = () => (
  <View style={styles.brand}>
    <View style={styles.logo}>
      <Icon name="brand" size={42} color={colors.card} />
    </View>
    <Text role="heading" style={styles.brandName}>
      {t('SW10001')}
    </Text>
    <Text style={styles.tagline}>{t('SW10002')}</Text>
  </View>
);

const ConsentRow = ({ screen, on }: { screen: Login; on: boolean }) => (
  <View style={styles.consent}>
    <Touch role="checkbox" on={on} label={t('S0000010')} onPress={() => screen.toggleConsent()} style={styles.checkbox}>
      <CheckboxIcon on={on} size={20} />
    </Touch>
    <Touch onPress={() => screen.toggleConsentAndClearStored()} style={styles.agreed}>
      <Text style={styles.consentText}>{t('S0000010')}</Text>
    </Touch>
    <TextLink
      text={`《${t('LOGIN用户协议')}》`}
      onPress={() => screen.navigation.navigate('YongHuXieYi')}
      style={styles.legal}
    />
    <TextLink
      text={`《${t('LOGIN隐私政策')}》`}
      onPress={() => screen.navigation.navigate('YinSiZhengCeScreen')}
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
      <TextLink
        text={t('LOGIN用户协议')}
        onPress={() => screen.openLegalPage('YongHuXieYi')}
        style={styles.underlined}
      />
      <Text style={styles.consentText}>{t('LOGIN用户协议与')}</Text>
      <TextLink
        text={t('LOGIN隐私政策')}
        onPress={() => screen.openLegalPage('YinSiZhengCeScreen')}
        style={styles.underlined}
      />
    </View>
  </CustomModal>
);

interface LanguageListProps {
  isOpen: boolean;
  selected: BackEndLanguage;
  onChoose: (locale: BackEndLanguage) => void;
  onClose: () => void;
}
const LanguageList = ({ isOpen, selected, onChoose, onClose }: LanguageListProps) => (
  <Overlay visible={isOpen} onBackKey={onClose}>
    <Touch label={t('返回')} onPress={onClose} style={styles.backdrop} />
    <View style={styles.sheet}>
      {(Object.keys(languages) as BackEndLanguage[]).map(locale => (
        <Touch
          key={locale}
          role="radio"
          on={locale === selected}
          onPress={() => onChoose(locale)}
          style={styles.option}
        >
          <Text style={[styles.rowText, locale === selected && styles.chosen]}>{languages[locale]}</Text>
          {locale === selected ? <Icon name="check" size={22} color={colors.accent} /> : null}
        </Touch>
      ))}
    </View>
  </Overlay>
);

export default createScreen(Login, LoginView);

const pageGradient = 'linear-gradient(180deg, #fdeedd 0%, #f4f5f7 46%)';
const logoGradient = `linear-gradient(135deg, ${headerGradient.join()})`;
const styles = StyleSheet.create({
  page: {
    flex: 1,
    backgroundColor: colors.page,
    experimental_backgroundImage: pageGradient,
    backgroundImage: pageGradient,
  } as object,
  content: { flexGrow: 1, paddingHorizontal: 20 },
  brand: { flexGrow: 1, minHeight: 172, alignItems: 'center', justifyContent: 'center' },
  logo: {
    width: 68,
    height: 68,
    borderRadius: 20,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accent,
    experimental_backgroundImage: logoGradient,
    backgroundImage: logoGradient,
    boxShadow: '0 8px 20px rgba(221,122,28,0.28)',
  } as object,
  brandName: { marginTop: 14, fontSize: font.large, lineHeight: 36, fontWeight: '700', letterSpacing: 0.4 },
  tagline: { marginTop: 2, color: colors.quiet, fontSize: font.small, textAlign: 'center' },
  card: {
    backgroundColor: colors.card,
    borderRadius: radius.card,
    paddingHorizontal: cardPadding,
    boxShadow: '0 2px 12px rgba(31,35,41,0.06)',
  },
  row: { minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: 10 },
  rowText: { flex: 1, fontSize: font.text },
  main: { marginTop: 20 },
  links: { marginTop: 4, flexDirection: 'row', justifyContent: 'space-between' },
  register: { color: colors.accentDeep, fontWeight: '600' },
  spacer: { flexGrow: 1 },
  consent: {
    marginHorizontal: -12,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
  },
  checkbox: { width: 44, height: 44, marginRight: -8, alignItems: 'center', justifyContent: 'center' },
  consentText: { color: colors.quiet, fontSize: font.small },
  agreed: { minHeight: 44, justifyContent: 'center' },
  legal: { color: colors.text, fontSize: font.small },
  underlined: { color: colors.text, fontSize: font.text, textDecorationLine: 'underline' },
  welcome: { fontSize: font.text, lineHeight: 23 },
  documents: {
    marginTop: 8,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
    columnGap: 8,
  },
  backdrop: { position: 'absolute', inset: 0, backgroundColor: colors.backdrop },
  sheet: {
    marginTop: 'auto',
    marginHorizontal: 12,
    marginBottom: 24,
    paddingHorizontal: cardPadding,
    backgroundColor: colors.card,
    borderRadius: radius.card,
  },
  option: { minHeight: 56, flexDirection: 'row', alignItems: 'center' },
  chosen: { fontWeight: '600' },
});
