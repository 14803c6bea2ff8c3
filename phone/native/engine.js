/** Removes features that Node.js has, but Hermes, the phones' JavaScript engine, doesn't. */
for (const [owner, names] of [
  [Array.prototype, 'toSorted'],
  [Object.getPrototypeOf(Uint8Array.prototype), 'toSorted toReversed with'],
  [Array, 'fromAsync'],
  [Uint8Array, 'fromBase64 fromHex'],
  [Uint8Array.prototype, 'setFromBase64 setFromHex toBase64 toHex'],
  [Intl, 'DisplayNames ListFormat Locale PluralRules RelativeTimeFormat Segmenter supportedValuesOf'],
  [globalThis, 'crypto'],
])
  for (const name of names.split(' ')) Object.defineProperty(owner, name, { value: undefined });
