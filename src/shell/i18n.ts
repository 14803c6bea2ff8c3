/** Every text that a user reads, looked up by key in the current language. */
import { setPageLanguage } from '../platform/display/setPageLanguage';
import { observeTextEdits } from './hotReload';
import { type BackEndLanguage, globals, type Language } from './globals';
import { texts } from './texts';

export type TextKey = keyof typeof texts;
const translations: Record<string, readonly [string, string]> = texts;

/**
 * The text of a row. Its type names both languages, so an editor shows at each call what a user reads there.
 * A key that is in no row gives itself: callers join, split and measure what they get.
 */
export function t<Key extends TextKey>(key: Key, options?: { locale: Language }): (typeof texts)[Key][number];
export function t(key: TextKey, options?: { locale: Language }): string {
  if (__DEV__) observeTextEdits();
  return translations[key]?.[(options?.locale ?? I18n.locale) === 'en' ? 0 : 1] ?? key;
}

export const I18n = { locale: 'zh' as Language, t };

/** Signs that keep to the word before them, whatever blanks the texts have brought. */
const closingSignPattern = /^ *[)\]},.:;!?%°℃℉…/\u3000-\u303f\uff00-\uffef]/;
/** Where English needs no blank either; "¦" is the joint. */
const noSpacePatterns = [
  // One stands there already, or it follows what opens.
  /[\s([{/]¦|¦\s/,
  // Chinese signs bring their own room, and Chinese runs on.
  /[\u3000-\u303f\uff00-\uffef]¦|[\u3400-\u9fff]¦[\u3400-\u9fff]/,
  // "12V", "3s left", "4th", "07:05", "Ann's".
  /\d¦(?:[A-Za-z]|K?Hz|K?Wh|Ah|th)(?![A-Za-z])|\d[.:]¦\d|¦'s/,
];

/** What stands between two texts that are read as one: in English a blank where one is due, in Chinese nothing. */
export function spaceBetween(before: string, after: string): '' | ' ' {
  if (I18n.locale !== 'en' || !before || !after || closingSignPattern.test(after)) return '';
  return noSpacePatterns.some(pattern => pattern.test(`${before}¦${after}`)) ? '' : ' ';
}

/** Texts, names and numbers as one text. The signs between them are written as Chinese needs them. */
export function joinTexts(...parts: readonly (string | number)[]): string {
  const strings = parts.map(String);
  if (I18n.locale !== 'en') return strings.join('');
  const join = (before: string, after: string) => {
    // Some texts have brought the question mark that Chinese puts behind them.
    if (/[?？]$/.test(before) && /^[?？]$/.test(after)) return before;
    if (closingSignPattern.test(after)) return before.replace(/ +$/, '') + after.trimStart();
    return before + spaceBetween(before, after) + after;
  };
  return strings.reduce(join, '').replace(/ +/g, ' ');
}

/** Marks a text that stays Chinese in both languages on purpose, also where the tables have a row for it. */
export const keepChinese = (text: string): string => text;

export const backEndLanguage = (language: Language): BackEndLanguage => (language === 'zh' ? 'zh_CN' : 'en_US');

/** The one place where the language changes: texts, the globals and the page always go together. */
export function setLanguage(language: Language): void {
  I18n.locale = language;
  globals.curYuYan = language;
  globals.curHouDuanYuYan = backEndLanguage(language);
  setPageLanguage(language === 'zh' ? 'zh-CN' : 'en');
}
