/** The sign-in screen: account or visitor, the app's language, and the consent to the legal pages. */
import { Screen, observableState } from '../../navigation/Screen';
import { type BackEndLanguage, globals, type Language } from '../../shell/globals';
import { backEndLanguage, setLanguage, t } from '../../shell/i18n';
import { request } from '../../shell/backEnd/rest';
import { noExpiry, userLangStorageDB, yinSiStorageDB } from '../../shell/storage';
import { withoutSpaces, mobileDialCode } from '../account';
import { countryName } from '../forms/countries';
import { endpoints } from '../endpoints';
import { type Credentials, finishSignIn, loadLastAccount, signIn, visitor } from '../session';

/** The languages, each named in itself. */
export const languages = { zh_CN: '简体中文', en_US: 'English' } satisfies Record<BackEndLanguage, string>;

/** While an update is being urged, the consent dialog waits for so many seconds. */
const maxYinSiTimes = 20;

export class Login extends Screen {
  readonly state = observableState({
    phone: '',
    password: '',
    locale: 'en_US' as BackEndLanguage,
    textQuHaoInputValue: mobileDialCode,
    textQuHaoInputName: '中国',
    /** The current language, as the user reads it. */
    textInputValue: '',
    /** The country picker is open. */
    modalShow: false,
    languageShow: false,
    /** The consent dialog is wanted. */
    yinSiShow: false,
    /** No update is being urged. */
    versionRight: !globals.needUpdate,
    /** The user has consented: nobody signs in without. */
    confirm: false,
    /** The newest sign-in has no answer yet. */
    busy: false,
  });
  private yinSiTimes = 0;
  private attemptCount = 0;

  private get consentKey(): string {
    return `agree${globals.dangqianVersion}`;
  }

  protected override onOpen() {
    const stopPolling = this.runEvery(1000, () => {
      if (!globals.needUpdate) this.state.versionRight = true;
      if (!globals.needUpdate || ++this.yinSiTimes > maxYinSiTimes) stopPolling();
    });
    this.applyLanguage(backEndLanguage(globals.curYuYan));
    void this.getUserStorage();
    void this.getYinSiStorage();
    this.listen('tongYiYinSi', isTicked => (this.state.confirm = isTicked));
  }

  /** Texts, screen and back end take a language; nothing is stored. */
  private applyLanguage(locale: BackEndLanguage) {
    setLanguage(locale.slice(0, 2) as Language);
    Object.assign(this.state, { locale, textInputValue: languages[locale] });
    this.updateCountryName();
    void request(endpoints.setLanguage, { lang: locale }).catch(() => undefined);
  }

  chooseLanguage(locale: BackEndLanguage) {
    void userLangStorageDB.save({ key: 'userLang', data: locale.slice(0, 2), expires: noExpiry });
    this.state.languageShow = false;
    this.applyLanguage(locale);
  }

  private updateCountryName() {
    const { textQuHaoInputValue, textQuHaoInputName } = this.state;
    this.state.textQuHaoInputName = countryName(textQuHaoInputValue) ?? textQuHaoInputName;
  }

  private async getUserStorage() {
    const lastAccount = await loadLastAccount();
    // Whoever types faster than the store answers keeps what they typed.
    if (!lastAccount || this.state.phone) return;
    Object.assign(this.state, {
      textQuHaoInputValue: lastAccount.dialCode || mobileDialCode,
      phone: lastAccount.account,
    });
    this.updateCountryName();
  }

  private async getYinSiStorage() {
    const hasAgreed = (await yinSiStorageDB.load({ key: this.consentKey }).catch(() => 0)) === 1;
    this.state.yinSiShow = !hasAgreed;
    if (hasAgreed) this.state.confirm = true;
  }

  saveYinSiStorage() {
    void yinSiStorageDB.save({ key: this.consentKey, data: 1 });
    Object.assign(this.state, { yinSiShow: false, confirm: true });
  }

  /** From the consent dialog, which does not come back: the page has a tick of its own. */
  openLegalPage(page: 'YongHuXieYi' | 'YinSiZhengCeScreen') {
    this.state.yinSiShow = false;
    this.navigation.navigate(page);
  }

  toggleConsent() {
    this.state.confirm = !this.state.confirm;
  }

  /** The words beside the tick also take the stored consent back, so that the dialog asks again next time. */
  toggleAndForgetConsent() {
    void yinSiStorageDB.remove({ key: this.consentKey });
    this.toggleConsent();
  }

  get account(): string {
    return withoutSpaces(this.state.phone);
  }

  login() {
    const { textQuHaoInputValue: dianHuaQuHao, password } = this.state;
    void this.signIn({ dianHuaQuHao, phone: this.account, password });
  }

  customLogin() {
    void this.signIn(visitor);
  }

  private async signIn(credentials: Omit<Credentials, 'locale'>) {
    const { state } = this;
    if (!state.confirm) return this.toast(t('LOGIN请勾选页面下方的'));
    const attempt = ++this.attemptCount;
    state.busy = true;
    await signIn(this, { ...credentials, locale: state.locale }, finishSignIn);
    if (attempt === this.attemptCount) state.busy = false;
  }
}
