import { expect, test } from 'vitest';

import { parseFrame, parseTracks, type ParsedFrame, type FrameOrigin } from './incoming';
import { commands, frames, newerCommands, tokenV, withChecksum } from './outgoing';

const withoutSpaces = (hex: string) => hex.replaceAll(' ', '').toLowerCase();

test.each([
  [commands.boFang, '7E 05 01 00 84'],
  [newerCommands.queryVersion, '7E 05 1E 00 A1'],
  [newerCommands.queryFirstPage, '7E 09 21 00 01 00 00 00 A9'],
  [frames.handshake(1000), '7E 07 AA 03 E8 02 1A'],
  [frames.handshake(1), '7E 07 AA 00 01 01 30'],
  [frames.name('ABC'), '7E 0F 1A 41 42 43 00 00 00 00 00 00 00 01 6D'],
  [frames.name('Abcdefgh_0'), '7E 0F 1A 41 62 63 64 65 66 67 68 5F 30 04 3A'],
  [frames.password('0012'), '7E 0F 1B 30 30 31 32 00 00 00 00 00 00 01 6B'],
  [frames.volume(10), '7E 0F 1D 0A 00 00 00 00 00 00 00 00 00 00 B4'],
  [frames.track('000CAF02'), '7E 0F 23 00 0C AF 02 00 00 00 00 00 00 01 6D'],
  [frames.gains([-8, -1, 0, 8, 1, 0, 0, 0, 0, -2]), '7E 0F 25 10 09 00 08 01 00 00 00 00 0A 00 DE'],
])('%s goes out as %s', (frame, bytes) => expect(withChecksum(frame).toUpperCase()).toBe(bytes));

test('the token has four capital digits, however large or small', () =>
  expect([1, 250, 1000].map(tokenV)).toEqual(['48DA', '01D7', '6D89']));

const status: ParsedFrame = {
  status: { boFangMoShi: '04', boFangZhuangTai: '01', xunHuanMoShi: '0F', yinXiao: '0A' },
  handshakeAnswer: { token: 'AB0C', yinliangji: 30 },
};
const settings = { tishiyin: true, lanyamima: false, yinliangji: 12 };

/** Each sample ends with its last field. */
test.each<[string, ParsedFrame, FrameOrigin[]]>([
  ['7E 0B AB 0C 04 01 1E 0F 0A', status, ['read', 'handshake']],
  ['7E 0F AB 0C 04 01 1E 0F 0A 56 31 32 32', { ...status, dangQianBanBen: 'V1.2.2' }, ['handshake']],
  ['7E 10 1F 01 02 0C 31 30 00 00 01', { settings, lanyaMiMaValue: '10', isChangeConfirmed: true }, ['read']],
  ['7E 10 20 41 62 00 00 00 00 00 00 00 00 00', { lanyaName: 'Ab', isChangeConfirmed: false }, ['read']],
  ['7E 09 1E 56 31 32 31', { dangQianBanBen: 'V1.2.1' }, ['read']],
  ['7E 0E 23 00 0C AF 02', { dangQianBoFangId: '000CAF02' }, []],
  ['7E 10 25 10 09 00 08 01 00 00 00 00 0A', { eqValue: [-8, -1, 0, 8, 1, 0, 0, 0, 0, -2] }, []],
])('%s is read, and ignored when it is a byte shorter', (frame, expected, readOrigins) => {
  const hex = withoutSpaces(frame);
  expect(parseFrame(`${hex}ffff`, 'notified')).toEqual(expected);
  expect(parseFrame(hex.slice(0, -2), 'notified')).toBeUndefined();
  // Only a notification must begin with the start byte, and that of the equaliser need not.
  const withoutStartByte = `00${hex.slice(2)}`;
  expect(parseFrame(withoutStartByte, 'notified')).toEqual(expected.eqValue ? expected : {});
  for (const way of ['read', 'handshake'] as const)
    expect(parseFrame(withoutStartByte, way)).toEqual(readOrigins.includes(way) ? expected : {});
});

const trackEntry = (length: string, nameBytes: string) => `7E ${length} 21 00 00 00 00 00 0C AF 01 00 ${nameBytes}`;
const trackP = trackEntry('12', '00 00 50 00 01 01');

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
])('the tracks in %s are %j', (buffer, names) =>
  expect(parseTracks(withoutSpaces(buffer))).toEqual(names.map(name => ({ id: '000CAF01', name }))),
);
