/*
 * Checks the binary frames in both directions against byte sequences written out by hand. Outgoing
 * frames are built, completed by `appendChecksum` and compared as text; incoming samples go
 * through `parseFrame` or `parseTracks` and are compared with the expected objects. No radio is
 * involved, so the samples also serve as a reference for the position of each field.
 */
import { expect, test } from 'vitest';

import { parseFrame, parseTracks, type ParsedFrame, type FrameOrigin } from './incoming';
import { commands, frames, newerCommands, tokenV, appendChecksum } from './outgoing';

/**
 * Lower case is deliberate: the parser has to accept it, although its layouts and codes are
 * compared in upper case. `splitHex` does the conversion.
 */
const withoutSpaces = (hex: string) => hex.replaceAll(' ', '').toLowerCase();

// The last two bytes are the 16-bit sum of all bytes before them, high byte first. For `boFang`,
// 7E + 05 + 01 = 0084. The second byte counts the whole frame including the checksum, so it is 05
// here, although only three bytes are written in `commands`.
test.each([
  [commands.boFang, '7E 05 01 00 84'],
  [newerCommands.queryVersion, '7E 05 1E 00 A1'],
  [newerCommands.queryFirstPage, '7E 09 21 00 01 00 00 00 A9'],
  [frames.startHandshake(1000), '7E 07 AA 03 E8 02 1A'],
  [frames.startHandshake(1), '7E 07 AA 00 01 01 30'],
  [frames.setName('ABC'), '7E 0F 1A 41 42 43 00 00 00 00 00 00 00 01 6D'],
  [frames.setName('Abcdefgh_0'), '7E 0F 1A 41 62 63 64 65 66 67 68 5F 30 04 3A'],
  [frames.setPassword('0012'), '7E 0F 1B 30 30 31 32 00 00 00 00 00 00 01 6B'],
  [frames.setVolume(10), '7E 0F 1D 0A 00 00 00 00 00 00 00 00 00 00 B4'],
  [frames.playTrack('000CAF02'), '7E 0F 23 00 0C AF 02 00 00 00 00 00 00 01 6D'],
  [frames.setGains([-8, -1, 0, 8, 1, 0, 0, 0, 0, -2]), '7E 0F 25 10 09 00 08 01 00 00 00 00 0A 00 DE'],
])('completes the frame %s with its checksum: %s', (frame, bytes) =>
  expect(appendChecksum(frame).toUpperCase()).toBe(bytes),
);

// 250 is the case that needs padding, because its token starts with a zero. `parseFrame` returns
// the token in the same four-digit form. The expected values depend on `settings.speakerToken`.
test('the token always has four upper-case hex digits', () =>
  expect([1, 250, 1000].map(tokenV)).toEqual(['48DA', '01D7', '6D89']));

/**
 * Shared by both status samples below. The volume 30 is their byte 1E.
 */
const status: ParsedFrame = {
  status: { boFangMoShi: '04', boFangZhuangTai: '01', xunHuanMoShi: '0F', yinXiao: '0A' },
  handshakeAnswer: { token: 'AB0C', yinliangji: 30 },
};
/**
 * Comes from the bytes 01 02 0C: only 01 means "on", so 02 gives false, and 0C is 12.
 */
const settings = { tishiyin: true, lanyamima: false, yinliangji: 12 };

/** Each sample ends with its last field, so it has the minimum length. */
test.each<[string, ParsedFrame, FrameOrigin[]]>([
  ['7E 0B AB 0C 04 01 1E 0F 0A', status, ['read', 'handshake']],
  ['7E 0F AB 0C 04 01 1E 0F 0A 56 31 32 32', { ...status, dangQianBanBen: 'V1.2.2' }, ['handshake']],
  ['7E 10 1F 01 02 0C 31 30 00 00 01', { settings, lanyaMiMaValue: '10', isChangeConfirmed: true }, ['read']],
  ['7E 10 20 41 62 00 00 00 00 00 00 00 00 00', { lanyaName: 'Ab', isChangeConfirmed: false }, ['read']],
  ['7E 09 1E 56 31 32 31', { dangQianBanBen: 'V1.2.1' }, ['read']],
  ['7E 0E 23 00 0C AF 02', { dangQianBoFangId: '000CAF02' }, []],
  ['7E 10 25 10 09 00 08 01 00 00 00 00 0A', { eqValue: [-8, -1, 0, 8, 1, 0, 0, 0, 0, -2] }, []],
])('parses the frame %s, but not without its last byte', (frame, expected, readOrigins) => {
  // The two extra bytes stand where a checksum would be. They are wrong on purpose, since the
  // parser must ignore what follows the last field.
  const hex = withoutSpaces(frame);
  expect(parseFrame(`${hex}ffff`, 'notified')).toEqual(expected);
  expect(parseFrame(hex.slice(0, -2), 'notified')).toBeUndefined();
  // Notifications must begin with the start byte 7E, except those of the equalizer. Other frames may begin with any
  // byte.
  const withoutStartByte = `00${hex.slice(2)}`;
  expect(parseFrame(withoutStartByte, 'notified')).toEqual(expected.eqValue ? expected : {});
  for (const origin of ['read', 'handshake'] as const)
    expect(parseFrame(withoutStartByte, origin)).toEqual(readOrigins.includes(origin) ? expected : {});
});

/**
 * The name bytes begin at position 12: the folder flag, the encoding, the name itself and two
 * checksum bytes. An entry with six of them has 18 bytes, hence the length "12".
 */
const trackEntry = (length: string, nameBytes: string) => `7E ${length} 21 00 00 00 00 00 0C AF 01 00 ${nameBytes}`;
const trackP = trackEntry('12', '00 00 50 00 01 01');

// An entry must be longer than 17 bytes, so length "11" is skipped even though its content looks
// like a track. In the UTF-16 case, 09 83 becomes 8309, and the single 41 is dropped. A length of
// 0 has to end the search, because the offset would never advance.
test.each([
  [trackP, ['P']],
  [trackEntry('12', '00 00 50 51 00 FF'), ['PQ']],
  [trackEntry('12', '00 00 50 51 01 FF'), ['']],
  [trackEntry('15', '00 01 09 83 B1 82 41 01 01'), ['茉花']],
  [trackEntry('12', '01 00 50 00 01 01'), []],
  [trackEntry('11', '00 00 50 00 01'), []],
  [`${trackP} 7E 0B 00 00 04 01 1E 0F 0A 00 00 ${trackP} 7E`, ['P', 'P']],
  [`${trackP} 7E 00 ${trackP}`, ['P']],
  [`${trackP} ${trackP.slice(0, -3)}`, ['P']],
])('finds in the notifications %s the tracks %j', (buffer, names) =>
  expect(parseTracks(withoutSpaces(buffer))).toEqual(names.map(name => ({ id: '000CAF01', name }))),
);
