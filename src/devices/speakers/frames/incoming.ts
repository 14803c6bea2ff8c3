/** Reads the binary frames that a speaker notifies or holds ready to be read. Their sums are not checked. */
import { splitHex } from './outgoing';

/** Two capital hex digits each. */
type Bytes = readonly string[];

interface Status {
  boFangMoShi: string;
  boFangZhuangTai: string;
  xunHuanMoShi: string;
  yinXiao: string;
}

/** Whatever a frame can tell. */
export interface Told {
  status?: Status;
  /** What a status frame holds besides; only the handshake takes it. */
  answer?: { token: string; yinliangji: number };
  settings?: { tishiyin: boolean; lanyamima: boolean; yinliangji: number };
  lanyaMiMaValue?: string;
  lanyaName?: string;
  /** The last change of a setting or the name was taken. */
  applied?: boolean;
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

export const codes = { usb: '04', bluetooth: '14', playing: '01' } as const;

const hex2int = (hex: string): number => parseInt(hex, 16);
const hexCharToStr = (bytes: Bytes): string => String.fromCharCode(...bytes.map(hex2int));
const unpadded = (bytes: Bytes): string =>
  hexCharToStr(bytes.slice(0, bytes.map(hex2int).map(Boolean).lastIndexOf(true) + 1));
const versionOf = (bytes: Bytes): string => [bytes.slice(0, 2), [bytes[2]!], [bytes[3]!]].map(hexCharToStr).join('.');
const gainOf = (byte: string): number => (hex2int(byte) > 8 ? 8 - hex2int(byte) : hex2int(byte));

const statusOf = (b: Bytes): Told => ({
  status: { boFangMoShi: b[4]!, boFangZhuangTai: b[5]!, xunHuanMoShi: b[7]!, yinXiao: b[8]! },
  answer: { token: b[2]! + b[3]!, yinliangji: hex2int(b[6]!) },
});

/** How a frame has come: as a notification, by a read after a command, by the read after the handshake. */
export type Way = 'notified' | 'read' | 'handshake';

interface Layout {
  /** The bytes behind the start byte. */
  head: string;
  /** So many bytes hold all of its fields. */
  needs: number;
  /** Beside notifications. */
  ways?: Way[];
  /** Also a notification need not begin with 7E. */
  anyStart?: true;
  read(bytes: Bytes): Told;
}

const layouts: Layout[] = [
  { head: '0B', needs: 9, ways: ['read', 'handshake'], read: statusOf },
  {
    head: '0F',
    needs: 13,
    ways: ['handshake'],
    read: b => ({ ...statusOf(b), dangQianBanBen: versionOf(b.slice(9)) }),
  },
  {
    head: '101F',
    needs: 11,
    ways: ['read'],
    read: b => ({
      settings: { tishiyin: b[3] === '01', lanyamima: b[4] === '01', yinliangji: hex2int(b[5]!) },
      lanyaMiMaValue: unpadded(b.slice(6, 10)),
      applied: b[10] === '01',
    }),
  },
  {
    head: '1020',
    needs: 14,
    ways: ['read'],
    read: b => ({ lanyaName: unpadded(b.slice(3, 13)), applied: b[13] === '01' }),
  },
  { head: '091E', needs: 7, ways: ['read'], read: b => ({ dangQianBanBen: versionOf(b.slice(3)) }) },
  { head: '0E23', needs: 7, read: b => ({ dangQianBoFangId: b.slice(3, 7).join('') }) },
  { head: '0922', needs: 3, read: () => ({ endOf: 'list' }) },
  { head: '0927', needs: 3, read: () => ({ endOf: 'page' }) },
  { head: '1025', needs: 13, anyStart: true, read: b => ({ eqValue: b.slice(3, 13).map(gainOf) }) },
];

/** Nothing for a frame that is cut short. What is no frame of this way tells nothing: it may be a piece of a track. */
export function readFrame(hex: string, way: Way): Told | undefined {
  const bytes = splitHex(hex);
  const started = bytes[0] === '7E';
  const layout = layouts.find(
    ({ head, ways, anyStart }) =>
      hex.toUpperCase().startsWith(head, 2) && (way === 'notified' ? started || anyStart : ways?.includes(way)),
  );
  if (layout && bytes.length >= layout.needs) return layout.read(bytes);
  return layout && started ? undefined : {};
}

/** No other frame is longer than this. */
const longestOther = 17;
const nameAt = 14;

/** Up to the first zero byte, which may be one of the sum; without one there is no name. */
const jieXiYinYueMingAscii = (entry: Bytes): string =>
  hexCharToStr(entry.slice(nameAt, Math.max(nameAt, entry.indexOf('00', nameAt))));

/** Whole pairs, the low byte first. */
function hexStrToUnicodeToHanZi(entry: Bytes): string {
  const pairs = entry.slice(nameAt, -2).join('').match(/..../g) ?? [];
  return String.fromCharCode(...pairs.map(pair => hex2int(pair.slice(2) + pair.slice(0, 2))));
}

/** The tracks among all that was notified, joined: an entry is longer than one notification. Folders are left out. */
export function readTracks(hex: string): Track[] {
  const bytes = splitHex(hex);
  const tracks: Track[] = [];
  for (let at = 0, length; (length = hex2int(bytes[at + 1] ?? '0')) > 0 && at + length <= bytes.length; at += length) {
    const entry = bytes.slice(at, at + length);
    if (length <= longestOther || entry[12] !== '00') continue;
    const name = entry[13] === '00' ? jieXiYinYueMingAscii(entry) : hexStrToUnicodeToHanZi(entry);
    tracks.push({ id: entry.slice(7, 11).join(''), name });
  }
  return tracks;
}
