/** The sign-in screen: account or visitor, the app's language, and the consent to the legal pages. */
import { Screen, watched } from '../../navigation/Screen';
import { type BackEndLanguage, globals, type Language } from '../../shell/globals';
import { backEndLanguage, speak, t } from '../../shell/i18n';
import { request } from '../../shell/backEnd/rest';
import { forGood, userLangStorageDB, yinSiStorageDB } from '../../shell/storage';
import { bareAccount, numberCode } from '../account';
import { countryName } from '../forms/countries';
import { endpoints } from '../endpoints';
import { type Credentials, enter, lastAccount, signIn, visitor } from '../session';

/** The languages, each named in itself. */
export const languages = { zh_CN: '简体中文', en_US: 'English' } satisfies Record<BackEndLanguage, string>;

/** While an update is being urged, the consent dialog waits for so many seconds. */
const mostYinSiTimes = 20;

export class Login extends Screen {
  readonly state = watched({
    phone: '',
    password: '',
    locale: 'en_US' as BackEndLanguage,
    textQuHaoInputValue: numberCode,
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
  private attempts = 0;

  private get consentKey(): string {
    return `agree${globals.dangqianVersion}`;
  }

  protected override open() {
    const stop = this.every(1000, () => {
      if (!globals.needUpdate) this.state.versionRight = true;
      if (!globals.needUpdate || ++this.yinSiTimes > mostYinSiTimes) stop();
    });
    this.show(backEndLanguage(globals.curYuYan));
    void this.getUserStorage();
    void this.getYinSiStorage();
    this.listen('tongYiYinSi', ticked => (this.state.confirm = ticked));
  }

  /** Texts, screen and back end take a language; nothing is stored. */
  private show(locale: BackEndLanguage) {
    speak(locale.slice(0, 2) as Language);
    Object.assign(this.state, { locale, textInputValue: languages[locale] });
    this.nameCountry();
    void request(endpoints.setLanguage, { lang: locale }).catch(() => undefined);
  }

  choose(locale: BackEndLanguage) {
    void userLangStorageDB.save({ key: 'userLang', data: locale.slice(0, 2), expires: forGood });
    this.state.languageShow = false;
    this.show(locale);
  }

  private nameCountry() {
    const { textQuHaoInputValue, textQuHaoInputName } = this.state;
    this.state.textQuHaoInputName = countryName(textQuHaoInputValue) ?? textQuHaoInputName;
  }

  private async getUserStorage() {
    const last = await lastAccount();
    // Whoever types faster than the store answers keeps what they typed.
    if (!last || this.state.phone) return;
    Object.assign(this.state, { textQuHaoInputValue: last.dialCode || numberCode, phone: last.account });
    this.nameCountry();
  }

  private async getYinSiStorage() {
    const agreed = (await yinSiStorageDB.load({ key: this.consentKey }).catch(() => 0)) === 1;
    this.state.yinSiShow = !agreed;
    if (agreed) this.state.confirm = true;
  }

  saveYinSiStorage() {
    void yinSiStorageDB.save({ key: this.consentKey, data: 1 });
    Object.assign(this.state, { yinSiShow: false, confirm: true });
  }

  /** From the consent dialog, which does not come back: the page has a tick of its own. */
  read(page: 'YongHuXieYi' | 'YinSiZhengCeScreen') {
    this.state.yinSiShow = false;
    this.place.navigate(page);
  }

  tick() {
    this.state.confirm = !this.state.confirm;
  }

  /** The words beside the tick also take the stored consent back, so that the dialog asks again next time. */
  tickAndForget() {
    void yinSiStorageDB.remove({ key: this.consentKey });
    this.tick();
  }

  get account(): string {
    return bareAccount(this.state.phone);
  }

  login() {
    const { textQuHaoInputValue: dianHuaQuHao, password } = this.state;
    void this.signIn({ dianHuaQuHao, phone: this.account, password });
  }

  customLogin() {
    void this.signIn(visitor);
  }

  private async signIn(who: Omit<Credentials, 'locale'>) {
    const { state } = this;
    if (!state.confirm) return this.toast(t('LOGIN请勾选页面下方的'));
    const attempt = ++this.attempts;
    state.busy = true;
    await signIn(this, { ...who, locale: state.locale }, enter);
    if (attempt === this.attempts) state.busy = false;
  }
}
