/** The sign-in screen, which also changes the app's language and asks for consent to the legal documents. */
import { Screen, observableState } from '../../navigation/Screen';
import { type BackEndLanguage, globals, type Language } from '../../shell/globals';
import { toBackEndLanguage, setLanguage, t } from '../../shell/i18n';
import { request } from '../../shell/backEnd/rest';
import { noExpiry, userLangStorageDB, yinSiStorageDB } from '../../shell/storage';
import { removeWhitespace, mobileDialCode } from '../account';
import { countryNameForDialCode } from '../forms/countries';
import { endpoints } from '../endpoints';
import { type Credentials, finishSignIn, loadLastAccount, signIn, visitorCredentials } from '../session';

/** The name of each language, in that language. */
export const languages = { zh_CN: '简体中文', en_US: 'English' } satisfies Record<BackEndLanguage, string>;

/**
 * How long the consent dialog waits for the update dialog to close, in seconds. After that, the consent dialog doesn't
 * open.
 */
const maxConsentDelay = 20;

/** Returns "zh" for "zh_CN", and "en" for "en_US". */
const toLanguage = (locale: BackEndLanguage) => locale.slice(0, 2) as Language;

export class Login extends Screen {
  readonly state = observableState({
    phone: '',
    password: '',
    locale: 'en_US' as BackEndLanguage,
    /** The dial code with its plus sign. */
    textQuHaoInputValue: mobileDialCode,
    /** The name of the country that the dial code belongs to. */
    textQuHaoInputName: '中国',
    /** The name of the current language. */
    textInputValue: '',
    /** Whether the country picker is open. */
    modalShow: false,
    /** Whether the language list is open. */
    languageShow: false,
    /** Whether the user still has to answer the consent dialog. The dialog opens once `versionRight` is true too. */
    yinSiShow: false,
    /** Whether the consent dialog may open. False while the update dialog is open. */
    versionRight: !globals.needUpdate,
    /** Whether the user has consented to the legal documents. Required for signing in. */
    confirm: false,
    /** Whether the latest sign-in is still running. */
    busy: false,
  });
  /** How many seconds the consent dialog has waited for the update dialog. */
  private yinSiTimes = 0;
  /** How often the user has tried to sign in on this screen. */
  private signInCount = 0;

  private get consentKey(): string {
    return `agree${globals.dangqianVersion}`;
  }

  protected override onOpen() {
    this.waitForUpdateDialog();
    this.applyLanguage(toBackEndLanguage(globals.curYuYan));
    void this.getUserStorage();
    void this.getYinSiStorage();
    this.listen('tongYiYinSi', isTicked => (this.state.confirm = isTicked));
  }

  /** Lets the consent dialog open as soon as the update dialog is closed. Gives up after `maxConsentDelay`. */
  private waitForUpdateDialog() {
    const stopPolling = this.runEvery(1000, () => {
      if (!globals.needUpdate) {
        this.state.versionRight = true;
        stopPolling();
        return;
      }
      this.yinSiTimes++;
      if (this.yinSiTimes > maxConsentDelay) stopPolling();
    });
  }

  /** Changes the language of the app and of the back end's messages. Doesn't store the language. */
  private applyLanguage(locale: BackEndLanguage) {
    setLanguage(toLanguage(locale));
    Object.assign(this.state, { locale, textInputValue: languages[locale] });
    this.updateCountryName();
    void request(endpoints.setLanguage, { lang: locale }).catch(() => undefined);
  }

  /** Applies and stores the language that the user has selected. */
  chooseLanguage(locale: BackEndLanguage) {
    void userLangStorageDB.save({ key: 'userLang', data: toLanguage(locale), expires: noExpiry });
    this.state.languageShow = false;
    this.applyLanguage(locale);
  }

  /** Shows the name of the selected country in the current language. */
  private updateCountryName() {
    const { textQuHaoInputValue, textQuHaoInputName } = this.state;
    this.state.textQuHaoInputName = countryNameForDialCode(textQuHaoInputValue) ?? textQuHaoInputName;
  }

  /** Fills in the account that was last signed in on this phone. */
  private async getUserStorage() {
    const lastAccount = await loadLastAccount();
    // Don't overwrite an account that the user has typed while the stored account was loading.
    if (!lastAccount || this.state.phone) return;
    Object.assign(this.state, {
      textQuHaoInputValue: lastAccount.dialCode || mobileDialCode,
      phone: lastAccount.account,
    });
    this.updateCountryName();
  }

  /** Loads the stored consent to the legal documents. Each version of the app asks for it again. */
  private async getYinSiStorage() {
    const storedConsent = await yinSiStorageDB.load({ key: this.consentKey }).catch(() => 0);
    const hasAgreed = storedConsent === 1;
    this.state.yinSiShow = !hasAgreed;
    if (hasAgreed) this.state.confirm = true;
  }

  /** Stores the user's consent. */
  saveYinSiStorage() {
    void yinSiStorageDB.save({ key: this.consentKey, data: 1, expires: null });
    Object.assign(this.state, { yinSiShow: false, confirm: true });
  }

  /** Closes the consent dialog and opens a legal document, which has its own checkbox for the consent. */
  openLegalPage(page: 'YongHuXieYi' | 'YinSiZhengCeScreen') {
    this.state.yinSiShow = false;
    this.navigation.navigate(page);
  }

  toggleConsent() {
    this.state.confirm = !this.state.confirm;
  }

  /**
   * Runs when the user taps the text beside the consent checkbox. Also deletes the stored consent, so that the consent
   * dialog opens again next time.
   */
  toggleConsentAndClearStored() {
    void yinSiStorageDB.remove({ key: this.consentKey });
    this.toggleConsent();
  }

  /** The typed account without whitespace. */
  get account(): string {
    return removeWhitespace(this.state.phone);
  }

  login() {
    const { textQuHaoInputValue: dianHuaQuHao, password } = this.state;
    void this.signIn({ dianHuaQuHao, phone: this.account, password });
  }

  /** Signs in as a visitor. */
  customLogin() {
    void this.signIn(visitorCredentials);
  }

  private async signIn(credentials: Omit<Credentials, 'locale'>) {
    const { state } = this;
    if (!state.confirm) return this.toast(t('LOGIN请勾选页面下方的'));
    this.signInCount++;
    const countAtStart = this.signInCount;
    state.busy = true;
    await signIn(this, { ...credentials, locale: state.locale }, finishSignIn);
    const isLatestSignIn = this.signInCount === countAtStart;
    if (isLatestSignIn) state.busy = false;
  }
}
