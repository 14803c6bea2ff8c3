/**
 * The binary frames that the app sends to a speaker, as hex digits. A frame consists of the start byte 7E, the length
 * of the whole frame, a command, its payload and a checksum.
 */
import { BluetoothManager } from '../../../shell/links/BleModule';
import { settings } from '../../../shell/settings';

/** Commands that all speakers understand, without the checksum. */
export const commands = {
  /** Play or pause. */
  boFang: '7E 05 01',
  /** Stop. */
  tingZhi: '7E 05 02',
  /** Source: SD card. */
  laiYuanSD: '7E 05 03',
  /** Source: USB stick. */
  laiYuanUPan: '7E 05 04',
  /** Volume up. */
  yinLiangJia: '7E 05 05',
  /** Volume down. */
  yinLiangJian: '7E 05 06',
  /** Previous track. */
  shangYiQu: '7E 05 07',
  /** Next track. */
  xiaYiQu: '7E 05 08',
  /** Effect: normal. */
  yinXiaoZhengChang: '7E 05 09',
  /** Effect: rock. */
  yinXiaoYaoGun: '7E 05 0A',
  /** Effect: pop. */
  yinXiaoLiuXing: '7E 05 0B',
  /** Effect: classical. */
  yinXiaoGuDian: '7E 05 0C',
  /** Effect: jazz. */
  yinXiaoJueShi: '7E 05 0D',
  /** Effect: country. */
  yinXiaoXiangCun: '7E 05 0E',
  /** Loop mode: all tracks, again and again. */
  quanBuXunHuan: '7E 05 0F',
  /** Loop mode: one track, once. */
  danQuBoFang: '7E 05 10',
  /** Loop mode: one track, again and again. */
  danQuXunHuan: '7E 05 11',
  /** Loop mode: random order. */
  suiJiBoFang: '7E 05 12',
  /** Loop mode: in the order of the list. */
  shunXuBoFang: '7E 05 13',
  /** Source: Bluetooth. */
  laiYuanLanYa: '7E 05 14',
  /** Source: sound card. */
  laiYuanShengKa: '7E 05 15',
  /** Source: AUX input. */
  laiYuanAUX: '7E 05 16',
  /** Source: PC. */
  laiYuanPC: '7E 05 17',
  /** Handshake. `frames.startHandshake` adds a number. */
  woShou: '7E 07 AA',
} as const;

/** Commands that only newer firmware understands, without the checksum. Older firmware doesn't report its version. */
export const newerCommands = {
  togglePromptTone: '7E 05 18',
  togglePassword: '7E 05 19',
  queryVersion: '7E 05 1E',
  querySettings: '7E 05 1F',
  queryName: '7E 05 20',
  /** Sent after each report of the version, but only to firmware V1.2.2 and later. */
  followUpQuery: '7E 05 24',
  openEqualizer: '7E 05 26',
  customEffect: '7E 05 27',
  queryFirstPage: '7E 09 21 00 01 00 00',
  queryNextPage: '7E 09 21 00 00 00 00',
} as const;

const toHexByte = (value: number): string => value.toString(16).toUpperCase().padStart(2, '0');

export const splitHex = (hex: string): string[] => hex.toUpperCase().match(/..?/g) ?? [];

/** Adds zero bytes until there are ten, and writes a space before each byte. */
const padToTenBytes = (bytes: readonly string[]): string =>
  Array.from({ length: 10 }, (_, n) => ` ${bytes[n] ?? '00'}`).join('');

/** Encodes a text with one byte per character. */
const strToHexCharCode = (text: string): string =>
  padToTenBytes(Array.from(text, letter => toHexByte(letter.charCodeAt(0))));

/** The number that the app sends in each handshake. It stays the same until the app restarts. */
export const randomNum = 1 + Math.floor(Math.random() * 1000);
/** The high byte of a 16-bit number, as hex digits. */
const randomH = (number: number): string => toHexByte(number >> 8);
/** The low byte of a 16-bit number, as hex digits. */
const randomL = (number: number): string => toHexByte(number & 0xff);

/** Calculates the token that a supported speaker sends back if the handshake contains this number. */
export function tokenV(number: number): string {
  const { factor, addend, mask } = settings.speakerToken;
  const token = ((Math.imul(factor, number) + addend) ^ mask) & 0xffff;
  return randomH(token) + randomL(token);
}

/** Frames with a payload, without the checksum. Don't log them, because one contains the password. */
export const frames = {
  startHandshake: (number: number) => `${commands.woShou} ${randomH(number)} ${randomL(number)}`,
  setName: (name: string) => `7E 0F 1A${strToHexCharCode(name)}`,
  setPassword: (digits: string) => `7E 0F 1B${strToHexCharCode(digits)}`,
  setVolume: (volume: number) => `7E 0F 1D${padToTenBytes([toHexByte(volume)])}`,
  playTrack: (id: string) => `7E 0F 23${padToTenBytes(splitHex(id))}`,
  /** Sets the gain of each band, in dB. Gains of -1 to -8 dB are sent as 9 to 16. */
  setGains: (gains: readonly number[]) =>
    `7E 0F 25${padToTenBytes(gains.map(gain => toHexByte(gain < 0 ? 8 - gain : gain)))}`,
};

export const appendChecksum = (frame: string): string =>
  `${frame} ${BluetoothManager.crcH(frame)} ${BluetoothManager.crcL(frame)}`;
