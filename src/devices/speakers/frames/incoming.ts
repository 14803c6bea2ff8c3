/** Reads the binary frames that a speaker notifies or holds ready to be read. Their sums are not checked. */
import { splitHex } from './outgoing';

/** Two capital hex digits each. */
type HexBytes = readonly string[];

interface PlaybackStatus {
  boFangMoShi: string;
  boFangZhuangTai: string;
  xunHuanMoShi: string;
  yinXiao: string;
}

/** Whatever a frame can tell. */
export interface ParsedFrame {
  status?: PlaybackStatus;
  /** What a status frame holds besides; only the handshake takes it. */
  handshakeAnswer?: { token: string; yinliangji: number };
  settings?: { tishiyin: boolean; lanyamima: boolean; yinliangji: number };
  lanyaMiMaValue?: string;
  lanyaName?: string;
  /** The last change of a setting or the name was taken. */
  isChangeConfirmed?: boolean;
  dangQianBanBen?: string;
  dangQianBoFangId?: string;
  endOf?: 'page' | 'list';
  eqValue?: number[];
}

export interface Track {
  /** Eight hex digits, which go back as they came. */
  id: string;
  name: string;
}

export const statusCodes = { usb: '04', bluetooth: '14', playing: '01' } as const;

const hex2int = (hex: string): number => parseInt(hex, 16);
const hexCharToStr = (bytes: HexBytes): string => String.fromCharCode(...bytes.map(hex2int));
const decodePaddedText = (bytes: HexBytes): string =>
  hexCharToStr(bytes.slice(0, bytes.map(hex2int).map(Boolean).lastIndexOf(true) + 1));
const parseVersion = (bytes: HexBytes): string =>
  [bytes.slice(0, 2), [bytes[2]!], [bytes[3]!]].map(hexCharToStr).join('.');
const parseGain = (byte: string): number => (hex2int(byte) > 8 ? 8 - hex2int(byte) : hex2int(byte));

const parseStatus = (bytes: HexBytes): ParsedFrame => ({
  status: { boFangMoShi: bytes[4]!, boFangZhuangTai: bytes[5]!, xunHuanMoShi: bytes[7]!, yinXiao: bytes[8]! },
  handshakeAnswer: { token: bytes[2]! + bytes[3]!, yinliangji: hex2int(bytes[6]!) },
});

/** How a frame has come: as a notification, by a read after a command, by the read after the handshake. */
export type FrameOrigin = 'notified' | 'read' | 'handshake';

interface FrameLayout {
  /** The bytes behind the start byte. */
  prefix: string;
  /** So many bytes hold all of its fields. */
  minLength: number;
  /** Beside notifications. */
  origins?: FrameOrigin[];
  /** Also a notification need not begin with 7E. */
  allowsAnyStartByte?: true;
  parse(bytes: HexBytes): ParsedFrame;
}

const layouts: FrameLayout[] = [
  { prefix: '0B', minLength: 9, origins: ['read', 'handshake'], parse: parseStatus },
  {
    prefix: '0F',
    minLength: 13,
    origins: ['handshake'],
    parse: b => ({ ...parseStatus(b), dangQianBanBen: parseVersion(b.slice(9)) }),
  },
  {
    prefix: '101F',
    minLength: 11,
    origins: ['read'],
    parse: b => ({
      settings: { tishiyin: b[3] === '01', lanyamima: b[4] === '01', yinliangji: hex2int(b[5]!) },
      lanyaMiMaValue: decodePaddedText(b.slice(6, 10)),
      isChangeConfirmed: b[10] === '01',
    }),
  },
  {
    prefix: '1020',
    minLength: 14,
    origins: ['read'],
    parse: b => ({ lanyaName: decodePaddedText(b.slice(3, 13)), isChangeConfirmed: b[13] === '01' }),
  },
  { prefix: '091E', minLength: 7, origins: ['read'], parse: b => ({ dangQianBanBen: parseVersion(b.slice(3)) }) },
  { prefix: '0E23', minLength: 7, parse: b => ({ dangQianBoFangId: b.slice(3, 7).join('') }) },
  { prefix: '0922', minLength: 3, parse: () => ({ endOf: 'list' }) },
  { prefix: '0927', minLength: 3, parse: () => ({ endOf: 'page' }) },
  { prefix: '1025', minLength: 13, allowsAnyStartByte: true, parse: b => ({ eqValue: b.slice(3, 13).map(parseGain) }) },
];

/** Nothing for a frame that is cut short. What is no frame of this way tells nothing: it may be a piece of a track. */
export function parseFrame(hex: string, origin: FrameOrigin): ParsedFrame | undefined {
  const bytes = splitHex(hex);
  const hasStartByte = bytes[0] === '7E';
  const layout = layouts.find(
    ({ prefix, origins, allowsAnyStartByte }) =>
      hex.toUpperCase().startsWith(prefix, 2) &&
      (origin === 'notified' ? hasStartByte || allowsAnyStartByte : origins?.includes(origin)),
  );
  if (layout && bytes.length >= layout.minLength) return layout.parse(bytes);
  return layout && hasStartByte ? undefined : {};
}

/** No other frame is longer than this. */
const maxOtherFrameLength = 17;
const nameOffset = 14;

/** Up to the first zero byte, which may be one of the sum; without one there is no name. */
const jieXiYinYueMingAscii = (entry: HexBytes): string =>
  hexCharToStr(entry.slice(nameOffset, Math.max(nameOffset, entry.indexOf('00', nameOffset))));

/** Whole pairs, the low byte first. */
function hexStrToUnicodeToHanZi(entry: HexBytes): string {
  const pairs = entry.slice(nameOffset, -2).join('').match(/..../g) ?? [];
  return String.fromCharCode(...pairs.map(pair => hex2int(pair.slice(2) + pair.slice(0, 2))));
}

/** The tracks among all that was notified, joined: an entry is longer than one notification. Folders are left out. */
export function parseTracks(hex: string): Track[] {
  const bytes = splitHex(hex);
  const tracks: Track[] = [];
  for (
    let offset = 0, length;
    (length = hex2int(bytes[offset + 1] ?? '0')) > 0 && offset + length <= bytes.length;
    offset += length
  ) {
    const entry = bytes.slice(offset, offset + length);
    if (length <= maxOtherFrameLength || entry[12] !== '00') continue;
    const name = entry[13] === '00' ? jieXiYinYueMingAscii(entry) : hexStrToUnicodeToHanZi(entry);
    tracks.push({ id: entry.slice(7, 11).join(''), name });
  }
  return tracks;
}
