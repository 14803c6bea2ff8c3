/** The binary frames that go to a speaker, as hex text: 7E, the length of the whole frame, a command, its payload, a sum. */
import { BluetoothManager } from '../../../shell/links/BleModule';
import { settings } from '../../../shell/settings';

/** Frames without their sum. */
export const commands = {
  boFang: '7E 05 01',
  tingZhi: '7E 05 02',
  laiYuanSD: '7E 05 03',
  laiYuanUPan: '7E 05 04',
  yinLiangJia: '7E 05 05',
  yinLiangJian: '7E 05 06',
  shangYiQu: '7E 05 07',
  xiaYiQu: '7E 05 08',
  yinXiaoZhengChang: '7E 05 09',
  yinXiaoYaoGun: '7E 05 0A',
  yinXiaoLiuXing: '7E 05 0B',
  yinXiaoGuDian: '7E 05 0C',
  yinXiaoJueShi: '7E 05 0D',
  yinXiaoXiangCun: '7E 05 0E',
  quanBuXunHuan: '7E 05 0F',
  danQuBoFang: '7E 05 10',
  danQuXunHuan: '7E 05 11',
  suiJiBoFang: '7E 05 12',
  shunXuBoFang: '7E 05 13',
  laiYuanLanYa: '7E 05 14',
  laiYuanShengKa: '7E 05 15',
  laiYuanAUX: '7E 05 16',
  laiYuanPC: '7E 05 17',
  woShou: '7E 07 AA',
} as const;

/** The same for what came with firmware that tells its version. */
export const newerCommands = {
  togglePromptTone: '7E 05 18',
  togglePassword: '7E 05 19',
  queryVersion: '7E 05 1E',
  querySettings: '7E 05 1F',
  queryName: '7E 05 20',
  followUpQuery: '7E 05 24',
  openEqualizer: '7E 05 26',
  customEffect: '7E 05 27',
  queryFirstPage: '7E 09 21 00 01 00 00',
  queryNextPage: '7E 09 21 00 00 00 00',
} as const;

const toHexByte = (value: number): string => value.toString(16).toUpperCase().padStart(2, '0');

export const splitHex = (hex: string): string[] => hex.toUpperCase().match(/..?/g) ?? [];

/** Each byte behind a blank, filled up with zero bytes. */
const padToTenBytes = (bytes: readonly string[]): string =>
  Array.from({ length: 10 }, (_, n) => ` ${bytes[n] ?? '00'}`).join('');

const strToHexCharCode = (text: string): string =>
  padToTenBytes(Array.from(text, letter => toHexByte(letter.charCodeAt(0))));

/** Every handshake of one run of the app asks with the same number. */
export const randomNum = 1 + Math.floor(Math.random() * 1000);
const randomH = (number: number): string => toHexByte(number >> 8);
const randomL = (number: number): string => toHexByte(number & 0xff);

/** What a speaker of the family answers to that number. */
export function tokenV(number: number): string {
  const { factor, addend, mask } = settings.speakerToken;
  const token = ((Math.imul(factor, number) + addend) ^ mask) & 0xffff;
  return randomH(token) + randomL(token);
}

/** The frames that carry a value. Those of the password must stay out of the log. */
export const frames = {
  handshake: (number: number) => `${commands.woShou} ${randomH(number)} ${randomL(number)}`,
  name: (name: string) => `7E 0F 1A${strToHexCharCode(name)}`,
  password: (digits: string) => `7E 0F 1B${strToHexCharCode(digits)}`,
  volume: (volume: number) => `7E 0F 1D${padToTenBytes([toHexByte(volume)])}`,
  track: (id: string) => `7E 0F 23${padToTenBytes(splitHex(id))}`,
  /** 9 to 16 stand for -1 to -8 dB. */
  gains: (gains: readonly number[]) =>
    `7E 0F 25${padToTenBytes(gains.map(gain => toHexByte(gain < 0 ? 8 - gain : gain)))}`,
};

export const withChecksum = (frame: string): string =>
  `${frame} ${BluetoothManager.crcH(frame)} ${BluetoothManager.crcL(frame)}`;
