/** Parses and checks accounts. The back end stores them as "+86-13800138000" or "+1-owner@example.com". */

import { asOptionalText, parseRecords, asText } from '../shell/backEnd/records';
import type { ApiResult } from '../shell/backEnd/rest';

/** Accounts with this dial code are mobile numbers. With any other dial code they are e-mail addresses. */
export const mobileDialCode = '+86';

export interface Account {
  /** With its plus sign. Empty if the stored account has no dial code. */
  dialCode: string;
  /** The mobile number or e-mail address. */
  account: string;
}

/** Splits at the first hyphen only, because an e-mail address may contain hyphens too. */
export function splitAccount(storedAccount: string): Account {
  const hyphenIndex = storedAccount.indexOf('-');
  if (hyphenIndex < 0) return { dialCode: '', account: storedAccount };
  return { dialCode: storedAccount.slice(0, hyphenIndex), account: storedAccount.slice(hyphenIndex + 1) };
}

export const joinAccount = ({ dialCode, account }: Account): string => `${dialCode}-${account}`;

/**
 * Returns the name that a sub-account signs in with: the text between the first and the second hyphen. Adds the
 * dial code if it isn't China's, because the user must then select the country on the sign-in screen.
 */
export function subAccountLoginName(storedAccount: string): string {
  const [dialCode = '', name = ''] = storedAccount.split('-');
  const isAbroad = dialCode.startsWith('+') && dialCode !== mobileDialCode;
  return isAbroad ? `${name} (${dialCode})` : name;
}

/** Use this for typed accounts, because phone numbers are often written in groups, such as "138 0013 8000". */
export const removeWhitespace = (text: string): string => text.replace(/\s/g, '');

const mobileNumberPattern = /^(1\d{10}|09\d{8})$/;

/** Matches the same e-mail addresses as `<input type="email">` in browsers. The domain needs no dot. */
export const emailPattern =
  /^[\w.!#$%&'*+/=?^`{|}~-]+@[a-z\d]([a-z\d-]{0,61}[a-z\d])?(\.[a-z\d]([a-z\d-]{0,61}[a-z\d])?)*$/i;

/**
 * Matches e-mail addresses with a dot in the domain. The name may be quoted, and the domain may be an IP address in
 * brackets.
 */
export const strictEmailPattern =
  /^([^()[\]\\.,;:\s@"]+(\.[^()[\]\\.,;:\s@"]+)*|".+")@(\[\d{1,3}(\.\d{1,3}){3}\]|([a-z\d-]+\.)+[a-z]{2,})$/i;

/** Whether the text is a valid mobile number or e-mail address, depending on the dial code. Ignores whitespace. */
export function isAccountValid(dialCode: string, typedAccount: string, allowedEmailPattern = emailPattern): boolean {
  const pattern = dialCode === mobileDialCode ? mobileNumberPattern : allowedEmailPattern;
  return pattern.test(removeWhitespace(typedAccount));
}

/** "Current user info": the signed-in account, as the back end sends it. */
export interface CurUserInfo {
  /** The account with its dial code, such as "+86-13800138000". */
  phone: string;
  /** The user's WeChat id. Empty until the user has bound WeChat to the account. */
  wxOpenId?: string | null;
  /** The user's id for the manufacturer's WeChat service account. Empty until the user has followed and linked it. */
  gzhOpenId?: string | null;
  /** The id of the main account that a sub-account belongs to. Empty for a main account. */
  parentBusinessId?: string | null;
}

/** Returns `undefined` if the response is missing or doesn't contain an account. */
export function parseCurrentUser(answer: ApiResult | undefined): CurUserInfo | undefined {
  const [user] = parseRecords<CurUserInfo>([answer?.result], {
    phone: asText,
    wxOpenId: asOptionalText,
    gzhOpenId: asOptionalText,
    parentBusinessId: asOptionalText,
  });
  return user;
}
