/** Every text that a user reads, looked up by key in the current language. */
import { setPageLanguage } from '../platform/display/pageLanguage';
import { textIsRead } from './editedTexts';
import { type BackEndLanguage, globals, type Language } from './globals';
import { texts } from './strings';

export type TextKey = keyof typeof texts;
const rows: Record<string, readonly [string, string]> = texts;

/**
 * The text of a row. Its type names both languages, so an editor shows at each call what a user reads there.
 * A key that is in no row gives itself: callers join, split and measure what they get.
 */
export function t<Key extends TextKey>(key: Key, options?: { locale: Language }): (typeof texts)[Key][number];
export function t(key: TextKey, options?: { locale: Language }): string {
  if (__DEV__) textIsRead();
  return rows[key]?.[(options?.locale ?? I18n.locale) === 'en' ? 0 : 1] ?? key;
}

export const I18n = { locale: 'zh' as Language, t };

/** What keeps to the text before it, whatever blank that has brought. */
const keepsClose = /^[)\]},.:;!?%°℃℉…/\u3000-\u303f\uff00-\uffef]/;
/** Where English needs no blank either; "¦" is the joint. */
const close = [
  // One stands there already, or it follows what opens.
  /[\s([{/]¦|¦\s/,
  // Chinese signs bring their own room, and Chinese runs on.
  /[\u3000-\u303f\uff00-\uffef]¦|[\u3400-\u9fff]¦[\u3400-\u9fff]/,
  // "12V", "3s left", "07:05".
  /\d¦(?:[A-Za-z]|K?Hz|K?Wh|Ah)(?![A-Za-z])|\d[.:]¦\d/,
];

/** What stands between two texts that are read as one: in English a blank where one is due, in Chinese nothing. */
export function blankBetween(before: string, after: string): '' | ' ' {
  if (I18n.locale !== 'en' || !before || !after || keepsClose.test(after)) return '';
  return close.some(joint => joint.test(`${before}¦${after}`)) ? '' : ' ';
}

/** Texts, names and numbers as one text. The signs between them are written as in Chinese, without blanks. */
export const joined = (...parts: readonly (string | number)[]): string =>
  parts.map(String).reduce((before, after) => {
    const isClose = I18n.locale === 'en' && keepsClose.test(after);
    return (isClose ? before.replace(/ +$/, '') : before) + blankBetween(before, after) + after;
  }, '');

/** Marks a text that stays Chinese in both languages on purpose, also where the tables have a row for it. */
export const chinese = (text: string): string => text;

export const backEndLanguage = (language: Language): BackEndLanguage => (language === 'zh' ? 'zh_CN' : 'en_US');

/** The one place where the language changes: texts, the globals and the page always go together. */
export function speak(language: Language): void {
  I18n.locale = language;
  globals.curYuYan = language;
  globals.curHouDuanYuYan = backEndLanguage(language);
  setPageLanguage(language === 'zh' ? 'zh-CN' : 'en');
}
