// @vitest-environment node
import { expect, test } from 'vitest';

import { workingSpeakers, createSpeakers, type SpeakerQuirks } from './speakers.mts';

/** Gives a function that writes to the speaker and returns the notifications that this brought. */
function speaker(name: string, quirks: Partial<SpeakerQuirks> = {}) {
  const said: Buffer[] = [];
  const module = createSpeakers(() => ({ ...workingSpeakers, ...quirks })).find(one => one.name === name)!;
  const hear = module.firmware(bytes => said.push(bytes));
  return (bytes: Buffer) => {
    hear(bytes);
    return said.splice(0);
  };
}

/** Takes a frame without its sum, and gives the answers as hex. */
function framed(name: string, quirks?: Partial<SpeakerQuirks>) {
  const write = speaker(name, quirks);
  return (hex: string) => {
    const bytes = Buffer.from(hex.replaceAll(' ', ''), 'hex');
    const sum = bytes.reduce((a, b) => a + b);
    return write(Buffer.from([...bytes, sum >> 8, sum & 0xff])).map(answer => answer.toString('hex'));
  };
}
const HANDSHAKE = '7E 07 AA 03 E8';

test.each([
  // (75 × 1000 + 4660) XOR 0x5aa5 is 0x16d89.
  [{}, /^7e0f6d8914020c0f0956313231.{4}$/],
  [{ token: 'wrong' }, /^7e0f(?!6d89)/],
  [{ version: false }, /^7e0b6d89.{14}$/],
] as const)('the handshake with %o', (quirks, answer) => {
  expect(framed('Velmorax-App-08', quirks)(HANDSHAKE)).toEqual([expect.stringMatching(answer)]);
});

test('the follow-up query gets the short status, which still holds the token; the older firmware does not know it', () => {
  const send = framed('Velmorax-App-12');
  send(HANDSHAKE);
  expect(send('7E 05 24')).toEqual([expect.stringMatching(/^7e0b6d89/)]);
  expect(framed('Velmorax-App-08')('7E 05 24')).toEqual([]);
});

test('the equalizer keeps its bands, and a frame of the wrong length changes nothing', () => {
  const send = framed('Velmorax-App-12');
  const bands = '10090008000000000001';
  expect(send(`7E 0F 25 ${bands}`)[0]).toMatch(new RegExp(`^7e1025${bands}.{6}$`));
  expect(send('7E 06 25 00')).toEqual([]);
  expect(send('7E 05 26')[0]).toContain(bands);
});

test('tracks come in pages of five and in pieces, and are played by their ids', () => {
  const send = framed('Velmorax-App-12');
  const page = (first: string) => {
    const pieces = send(`7E 09 21 00 ${first} 00 00`);
    expect(pieces.every(piece => piece.length <= 40)).toBe(true);
    const end = pieces.pop()!.slice(0, 6);
    const entries: Buffer[] = [];
    for (let rest = Buffer.from(pieces.join(''), 'hex'); rest.length; rest = rest.subarray(rest[1]))
      if (rest[12] === 0) entries.push(rest.subarray(0, rest[1]));
    expect(entries.every(entry => entry.length > 17)).toBe(true);
    return { end, entries };
  };
  const pages = ['01', '00', '00', '01'].map(page);
  expect(pages.map(({ end, entries }) => `${entries.length} ${end}`)).toEqual([
    '5 7e0927',
    '5 7e0927',
    '2 7e0922',
    '5 7e0927',
  ]);
  const [ascii, chinese] = pages[0]!.entries as [Buffer, Buffer];
  expect(ascii.subarray(13, -2).toString()).toBe('\0Morning train\0');
  expect(chinese.subarray(14, -2).toString('utf16le')).toBe('茉莉花');
  const id = chinese.subarray(7, 11).toString('hex');
  expect(send(`7E 0F 23 ${id} 00 00 00 00 00 00`)[0]).toMatch(`7e0e23${id}`);

  expect(framed('Velmorax-App-12', { endFrame: false })('7E 09 21 00 01 00 00').at(-1)).not.toMatch(/^7e09/);
});

test('the JSON speaker pages through its tracks, and refuses what it does not take', () => {
  const write = speaker('Velmorax-App-26');
  const ask = (method: string, param?: object) =>
    JSON.parse(String(write(Buffer.from(JSON.stringify({ method, id: 1, time: 1, param })))[0]));
  const pages = [1, 2, 3, 4].map(page => ask('getTrackList', { page, size: 20 }).param);
  expect(pages.map(({ list, total }) => `${list.length}/${total}`)).toEqual(['20/45', '20/45', '5/45', '0/45']);
  expect(ask('prev').param.currentTrack).toEqual(pages[2].list[4]);
  expect(ask('setVolume', { value: 31 }).code).toBe(1);
  expect(ask('setEq', { values: [1] }).code).toBe(1);
  expect(ask('setPassword', { password: '12' }).param.for).toBeTruthy();
  expect(ask('getState').param).toMatchObject({ volume: 12, password: '12', playing: true });
});
