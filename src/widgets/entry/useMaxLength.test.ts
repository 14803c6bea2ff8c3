import { expect, test } from 'vitest';

import { shortenText } from './useMaxLength';

test.each(['专注学习英语👍🏽', 'ab👨‍👩‍👧c', '🇨🇳🇩🇪', 'e\u0301e\u0301', '1️⃣2️⃣', '🏴\u{e0067}\u{e0062}\u{e007f}!', '一\n二'])(
  'shortens "%s" between characters, whatever the limit is',
  text => {
    const characters = Array.from(new Intl.Segmenter().segment(text), ({ segment }) => segment);
    for (let maxLength = 0; maxLength <= text.length + 1; maxLength++) {
      const prefixes = characters.map((_, count) => characters.slice(0, count + 1).join(''));
      const longestPrefix = prefixes.findLast(prefix => prefix.length <= maxLength) ?? '';
      expect(shortenText(text, maxLength)).toBe(longestPrefix);
    }
  },
);
