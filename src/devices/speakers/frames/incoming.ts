/** Parses the binary frames of a speaker, without checking their checksums. */
import { splitHex } from './outgoing';

/** Each byte as two upper-case hex digits. */
type HexBytes = readonly string[];

/** Codes of two hex digits. `options.ts` lists the codes of the source, the loop mode and the effect. */
interface PlaybackStatus {
  /** The source. */
  boFangMoShi: string;
  /** The state of the player. */
  boFangZhuangTai: string;
  /** The loop mode. */
  xunHuanMoShi: string;
  /** The sound effect. */
  yinXiao: string;
}

/** The content of a frame. Each kind of frame sets only some of these fields. */
export interface ParsedFrame {
  status?: PlaybackStatus;
  /** The other fields of a status frame, which are only used after the handshake. */
  handshakeAnswer?: {
    token: string;
    /** The volume. */
    yinliangji: number;
  };
  settings?: {
    /** Whether the prompt tone is on. */
    tishiyin: boolean;
    /** Whether the speaker asks for its Bluetooth password. */
    lanyamima: boolean;
    /** The volume. */
    yinliangji: number;
  };
  /** The Bluetooth password. */
  lanyaMiMaValue?: string;
  /** The Bluetooth name. */
  lanyaName?: string;
  /** Whether the speaker has applied the last change of a setting or of its name. */
  isChangeConfirmed?: boolean;
  /** The firmware version, such as "V1.2.2". */
  dangQianBanBen?: string;
  /** The id of the track that is playing. */
  dangQianBoFangId?: string;
  /** Set if the frame ends a page of the track list, or the whole list. */
  endOf?: 'page' | 'list';
  /** The gains of the equalizer in dB, starting with the lowest band. */
  eqValue?: number[];
}

export interface Track {
  /** Eight hex digits, which the app sends back unchanged to play the track. */
  id: string;
  name: string;
}

export const statusCodes = { usb: '04', bluetooth: '14', playing: '01' } as const;

const hex2int = (hex: string): number => parseInt(hex, 16);
const hexCharToStr = (bytes: HexBytes): string => String.fromCharCode(...bytes.map(hex2int));
/** Decodes a text without the zero bytes at its end. */
function decodePaddedText(bytes: HexBytes): string {
  const lastPosition = bytes.findLastIndex(byte => hex2int(byte) > 0);
  return hexCharToStr(bytes.slice(0, lastPosition + 1));
}

/** Converts the characters "V122" to "V1.2.2". */
function parseVersion(bytes: HexBytes): string {
  const text = hexCharToStr(bytes.slice(0, 4));
  return `${text.slice(0, 2)}.${text[2]}.${text[3]}`;
}

/** Returns the gain in dB. The bytes 9 to 16 stand for -1 to -8 dB. */
function parseGain(byte: string): number {
  const code = hex2int(byte);
  return code > 8 ? 8 - code : code;
}

const parseStatus = (bytes: HexBytes): ParsedFrame => ({
  status: { boFangMoShi: bytes[4]!, boFangZhuangTai: bytes[5]!, xunHuanMoShi: bytes[7]!, yinXiao: bytes[8]! },
  handshakeAnswer: { token: bytes[2]! + bytes[3]!, yinliangji: hex2int(bytes[6]!) },
});

/** How the app has received a frame: as a notification, or by reading the reply to a command or to the handshake. */
export type FrameOrigin = 'notified' | 'read' | 'handshake';

interface FrameLayout {
  /** The first bytes after the start byte. They identify the kind of frame. */
  prefix: string;
  /** The length of the shortest frame that contains all fields, in bytes. */
  minLength: number;
  /** How this kind of frame may arrive, apart from notifications. */
  origins?: FrameOrigin[];
  /** Accepts notifications that don't begin with the start byte 7E. */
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

/**
 * Parses a frame, given as hex digits. Returns `undefined` for an incomplete frame. Returns an empty object for
 * anything that doesn't match one of the `layouts`, because it may be part of a track list.
 */
export function parseFrame(hex: string, origin: FrameOrigin): ParsedFrame | undefined {
  const bytes = splitHex(hex);
  const hasStartByte = bytes[0] === '7E';
  const digitsAfterStartByte = bytes.slice(1).join('');
  const layout = layouts.find(({ prefix, origins, allowsAnyStartByte }) => {
    if (!digitsAfterStartByte.startsWith(prefix)) return false;
    if (origin === 'notified') return hasStartByte || allowsAnyStartByte;
    return origins?.includes(origin);
  });
  if (!layout) return {};
  const isComplete = bytes.length >= layout.minLength;
  if (isComplete) return layout.parse(bytes);
  return hasStartByte ? undefined : {};
}

/** The length of the longest frame that is not an entry of the track list, in bytes. */
const maxOtherFrameLength = 17;
/** The position of the name in an entry of the track list. */
const nameOffset = 14;

/**
 * "Parse the ASCII name of the music". The name ends at the first zero byte, which may belong to the checksum. Without
 * a zero byte, the name is empty.
 */
function jieXiYinYueMingAscii(entry: HexBytes): string {
  const end = entry.indexOf('00', nameOffset);
  return end < 0 ? '' : hexCharToStr(entry.slice(nameOffset, end));
}

/**
 * "Hex string to Unicode to Chinese characters": decodes a UTF-16 name, in which the low byte of each character comes
 * first. Ignores an incomplete character at the end.
 */
function hexStrToUnicodeToHanZi(entry: HexBytes): string {
  const pairs = entry.slice(nameOffset, -2).join('').match(/..../g) ?? [];
  return String.fromCharCode(...pairs.map(pair => hex2int(pair.slice(2) + pair.slice(0, 2))));
}

function parseTrack(entry: HexBytes): Track {
  const isAscii = entry[13] === '00';
  const name = isAscii ? jieXiYinYueMingAscii(entry) : hexStrToUnicodeToHanZi(entry);
  return { id: entry.slice(7, 11).join(''), name };
}

/**
 * Finds the tracks in notifications that were joined, because an entry can be longer than one notification. Leaves out
 * folders.
 */
export function parseTracks(hex: string): Track[] {
  const bytes = splitHex(hex);
  const tracks: Track[] = [];
  let offset = 0;
  while (offset < bytes.length) {
    const length = hex2int(bytes[offset + 1] ?? '0');
    const isComplete = length > 0 && offset + length <= bytes.length;
    if (!isComplete) break;
    const frame = bytes.slice(offset, offset + length);
    offset += length;
    const isListEntry = length > maxOtherFrameLength;
    const isFolder = frame[12] !== '00';
    if (isListEntry && !isFolder) tracks.push(parseTrack(frame));
  }
  return tracks;
}
