/** The ciphers that the back end and the receiver of the log-usage report agreed on with the app. */
import { AES, Base64, CBC, ECB, Hex, Pkcs7, TripleDES, Utf8, ZeroPadding } from 'crypto-es';

import { settings } from '../settings';

const requestKey = Utf8.parse(settings.requestKey);
const tripleDesOptions = { mode: ECB, padding: Pkcs7 };
const aesKey = Utf8.parse(settings.aesKey);
const aesOptions = { mode: CBC, padding: ZeroPadding, iv: Utf8.parse(settings.aesVector) };
const encryptAes = (text: string) => AES.encrypt(Utf8.parse(text), aesKey, aesOptions).ciphertext!;

/** Fails on what is no Base64 text of whole blocks, which the cipher itself would take without a word. */
function checkCiphertext(text: string, blockSize: number): string {
  if (!/^[A-Za-z\d+/]*={0,2}$/.test(text) || text.length % 4 || Base64.parse(text).sigBytes % blockSize)
    throw new Error('not an enciphered text');
  return text;
}

export const CryptoHelper = {
  encrypt: (text: string): string => TripleDES.encrypt(Utf8.parse(text), requestKey, tripleDesOptions).toString(),
  decrypt: (text: string): string =>
    TripleDES.decrypt(checkCiphertext(text, 8), requestKey, tripleDesOptions).toString(Utf8),
  /** Upper-case hexadecimal text. */
  aesEncrypt: (text: string): string => encryptAes(text).toString(Hex).toUpperCase(),
  aesEncryptBase64: (text: string): string => encryptAes(text).toString(Base64),
  /** The inverse of `aesEncryptBase64`; NUL characters at the end are lost. */
  aesDecrypt: (text: string): string => AES.decrypt(checkCiphertext(text, 16), aesKey, aesOptions).toString(Utf8),
};
