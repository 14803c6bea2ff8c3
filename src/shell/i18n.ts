/** Looks up the app's texts in the current language, and joins them. */
import { setPageLanguage } from '../platform/display/setPageLanguage';
import { observeTextEdits } from './hotReload';
import { type BackEndLanguage, globals, type Language } from './globals';
import { texts } from './texts';

export type TextKey = keyof typeof texts;
const translations: Record<string, readonly [string, string]> = texts;

/**
 * Returns a text in the current language, or in that of `options`. The return type contains the text in both languages,
 * so editors show it at each call. Returns an unknown key unchanged.
 */
export function t<Key extends TextKey>(key: Key, options?: { locale: Language }): (typeof texts)[Key][number];
export function t(key: TextKey, options?: { locale: Language }): string {
  if (__DEV__) observeTextEdits();
  const locale = options?.locale ?? I18n.locale;
  // Each entry contains the English text and the Chinese text.
  return translations[key]?.[locale === 'en' ? 0 : 1] ?? key;
}

export const I18n = { locale: 'zh' as Language, t };

/** Matches a text that begins with a character that needs no space before it, such as a full stop, "%" or "℃". */
const closingSignPattern = /^ *[)\]},.:;!?%°℃℉…/\u3000-\u303f\uff00-\uffef]/;
/**
 * Patterns for two texts that need no space between them in English. The character "¦" marks the place between the
 * texts.
 */
const noSpacePatterns = [
  // There is already a space, or the first text ends with an opening bracket or a slash.
  /[\s([{/]¦|¦\s/,
  // Chinese punctuation includes its own space, and Chinese words aren't separated by spaces.
  /[\u3000-\u303f\uff00-\uffef]¦|[\u3400-\u9fff]¦[\u3400-\u9fff]/,
  // As in "12V", "3s left", "4th", "07:05" and "Ann's".
  /\d¦(?:[A-Za-z]|K?Hz|K?Wh|Ah|th)(?![A-Za-z])|\d[.:]¦\d|¦'s/,
];

/** Returns the space between two texts that are shown side by side, or an empty text where none is needed. */
export function spaceBetween(before: string, after: string): '' | ' ' {
  if (I18n.locale !== 'en' || !before || !after || closingSignPattern.test(after)) return '';
  return noSpacePatterns.some(pattern => pattern.test(`${before}¦${after}`)) ? '' : ' ';
}

/**
 * Joins texts, names and numbers into one text. In Chinese, they are joined unchanged. In English, spaces are added
 * where they are needed and removed where they are not.
 */
export function joinTexts(...parts: readonly (string | number)[]): string {
  const strings = parts.map(String);
  if (I18n.locale !== 'en') return strings.join('');
  const join = (before: string, after: string) => {
    // Some English texts already end with the question mark that the caller appends.
    if (/[?？]$/.test(before) && /^[?？]$/.test(after)) return before;
    if (closingSignPattern.test(after)) return before.replace(/ +$/, '') + after.trimStart();
    return before + spaceBetween(before, after) + after;
  };
  return strings.reduce(join, '').replace(/ +/g, ' ');
}

/** Marks a text that is Chinese in both languages on purpose, even if `texts` has a translation. */
export const keepChinese = (text: string): string => text;

export const toBackEndLanguage = (language: Language): BackEndLanguage => (language === 'zh' ? 'zh_CN' : 'en_US');

/**
 * Changes the language of the texts, of the globals and of the web page. Always use this function to change any of
 * them.
 */
export function setLanguage(language: Language): void {
  I18n.locale = language;
  globals.curYuYan = language;
  globals.curHouDuanYuYan = toBackEndLanguage(language);
  setPageLanguage(language === 'zh' ? 'zh-CN' : 'en');
}
