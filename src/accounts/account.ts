/** An account as users type it and as the back end names it: "+86-13800138000", "+1-owner@example.com". */

import { asOptionalText, parseRecords, asText } from '../shell/backEnd/records';
import type { ApiResult } from '../shell/backEnd/rest';

/** Accounts under this dial code are mobile numbers; under every other one they are e-mail addresses. */
export const mobileDialCode = '+86';

export interface Account {
  dialCode: string;
  account: string;
}

/** Only the first hyphen divides: an address may hold more. Without one there is no dial code. */
export function splitAccount(stored: string): Account {
  const hyphenIndex = stored.indexOf('-');
  return hyphenIndex < 0
    ? { dialCode: '', account: stored }
    : { dialCode: stored.slice(0, hyphenIndex), account: stored.slice(hyphenIndex + 1) };
}

export const joinAccount = ({ dialCode, account }: Account): string => `${dialCode}-${account}`;

/** What a sub-account signs in with: the second of its parts, which hyphens divide. */
export const subAccountLogin = (stored: string): string => stored.split('-')[1] ?? '';

/** An account as it is sent: numbers are written in groups, and whoever copies one brings its blanks along. */
export const withoutSpaces = (typed: string): string => typed.replace(/\s/g, '');

const mobileNumberPattern = /^(1\d{10}|09\d{8})$/;

/** What browsers take for an address: it needs no dot behind the "@". */
export const emailPattern =
  /^[\w.!#$%&'*+/=?^`{|}~-]+@[a-z\d]([a-z\d-]{0,61}[a-z\d])?(\.[a-z\d]([a-z\d-]{0,61}[a-z\d])?)*$/i;

/** Stricter about the domain, and it knows quoted names and numeric domains. */
export const strictEmailPattern =
  /^([^()[\]\\.,;:\s@"]+(\.[^()[\]\\.,;:\s@"]+)*|".+")@(\[\d{1,3}(\.\d{1,3}){3}\]|([a-z\d-]+\.)+[a-z]{2,})$/i;

/** Whether a typed text can be an account under a dial code. Its blanks don't count. */
export const isAccountValid = (dialCode: string, typed: string, accountPattern = emailPattern): boolean =>
  (dialCode === mobileDialCode ? mobileNumberPattern : accountPattern).test(withoutSpaces(typed));

/** The signed-in account as the back end tells of it. */
export interface CurUserInfo {
  phone: string;
  /** The user's id in WeChat, once bound. */
  wxOpenId?: string | null;
  /** The user's id at the maker's WeChat service account, once that is followed and linked. */
  gzhOpenId?: string | null;
  /** The main account's id; a main account has none. */
  parentBusinessId?: string | null;
}

/** What an answer says of it. */
export const parseCurrentUser = (answer: ApiResult | undefined): CurUserInfo | undefined =>
  parseRecords<CurUserInfo>([answer?.result], {
    phone: asText,
    wxOpenId: asOptionalText,
    gzhOpenId: asOptionalText,
    parentBusinessId: asOptionalText,
  })[0];
