/** The back end's encryption: Triple DES for request parameters, AES for reports of used log credits. */
import { AES, Base64, CBC, ECB, Hex, Pkcs7, TripleDES, Utf8, ZeroPadding } from 'crypto-es';

import { settings } from '../settings';

const requestKey = Utf8.parse(settings.requestKey);
const tripleDesOptions = { mode: ECB, padding: Pkcs7 };
const aesKey = Utf8.parse(settings.aesKey);
const aesOptions = { mode: CBC, padding: ZeroPadding, iv: Utf8.parse(settings.aesVector) };
const encryptAes = (text: string) => AES.encrypt(Utf8.parse(text), aesKey, aesOptions).ciphertext!;

/** Throws if the text isn't Base64 or has an incomplete block. The encryption library accepts both without an error. */
function checkCiphertext(text: string, blockSize: number): string {
  const isBase64 = /^[A-Za-z\d+/]*={0,2}$/.test(text) && text.length % 4 === 0;
  if (!isBase64 || Base64.parse(text).sigBytes % blockSize) throw new Error('not an encrypted text');
  return text;
}

export const CryptoHelper = {
  encrypt: (text: string): string => TripleDES.encrypt(Utf8.parse(text), requestKey, tripleDesOptions).toString(),
  decrypt: (text: string): string =>
    TripleDES.decrypt(checkCiphertext(text, 8), requestKey, tripleDesOptions).toString(Utf8),
  /** Returns upper-case hexadecimal digits. */
  aesEncrypt: (text: string): string => encryptAes(text).toString(Hex).toUpperCase(),
  aesEncryptBase64: (text: string): string => encryptAes(text).toString(Base64),
  /** Decrypts the result of `aesEncryptBase64`, without NUL characters at the end. */
  aesDecrypt: (text: string): string => AES.decrypt(checkCiphertext(text, 16), aesKey, aesOptions).toString(Utf8),
};
