// @vitest-environment node
import { expect, test } from 'vitest';

import { defaultSpeakerOptions, createSpeakers, type SpeakerOptions } from './speakers.mts';

/**
 * Starts the simulated speaker with this name. Returns a function that sends bytes to the speaker, and returns the
 * notifications with which the speaker replies.
 */
function openSpeaker(name: string, options: Partial<SpeakerOptions> = {}) {
  const notifications: Buffer[] = [];
  const speakers = createSpeakers(() => ({ ...defaultSpeakerOptions, ...options }));
  const module = speakers.find(speaker => speaker.name === name)!;
  const receive = module.firmware(bytes => notifications.push(bytes));
  return (bytes: Buffer) => {
    receive(bytes);
    return notifications.splice(0);
  };
}

/**
 * Like `openSpeaker`, but the returned function converts the bytes from and to hex digits. It adds the sum to the end
 * of the sent frame.
 */
function openFrameSpeaker(name: string, options?: Partial<SpeakerOptions>) {
  const write = openSpeaker(name, options);
  return (hex: string) => {
    const bytes = Buffer.from(hex.replaceAll(' ', ''), 'hex');
    const sum = bytes.reduce((a, b) => a + b);
    return write(Buffer.from([...bytes, sum >> 8, sum & 0xff])).map(notification => notification.toString('hex'));
  };
}
const HANDSHAKE = '7E 07 AA 03 E8';

test.each([
  // The handshake contains the number 1000 (03E8). The token 6d89 is the last 16 bits of (75 × 1000 + 4660) XOR 0x5aa5.
  [{}, /^7e0f6d8914020c0f0956313231.{4}$/],
  [{ token: 'wrong' }, /^7e0f(?!6d89)/],
  [{ version: false }, /^7e0b6d89.{14}$/],
] as const)('with the options %o, a speaker replies to the handshake with a token and a status', (options, reply) => {
  expect(openFrameSpeaker('Velmorax-App-08', options)(HANDSHAKE)).toEqual([expect.stringMatching(reply)]);
});

test('newer firmware replies to the status query with the token, but without its version, and older firmware ignores it', () => {
  const send = openFrameSpeaker('Velmorax-App-12');
  send(HANDSHAKE);
  expect(send('7E 05 24')).toEqual([expect.stringMatching(/^7e0b6d89/)]);
  expect(openFrameSpeaker('Velmorax-App-08')('7E 05 24')).toEqual([]);
});

test('a speaker stores the equalizer bands, and ignores a frame with the wrong length', () => {
  const send = openFrameSpeaker('Velmorax-App-12');
  const bands = '10090008000000000001';
  expect(send(`7E 0F 25 ${bands}`)[0]).toMatch(new RegExp(`^7e1025${bands}.{6}$`));
  expect(send('7E 06 25 00')).toEqual([]);
  expect(send('7E 05 26')[0]).toContain(bands);
});

test('a speaker sends its tracks in pages of five, split into short notifications, and plays a track by its id', () => {
  const send = openFrameSpeaker('Velmorax-App-12');
  const loadTrackPage = (first: string) => {
    const pieces = send(`7E 09 21 00 ${first} 00 00`);
    expect(pieces.every(piece => piece.length <= 40)).toBe(true);
    const end = pieces.pop()!.slice(0, 6);
    const entries: Buffer[] = [];
    let rest = Buffer.from(pieces.join(''), 'hex');
    while (rest.length) {
      const frame = rest.subarray(0, rest[1]);
      const isTrack = frame[12] === 0;
      if (isTrack) entries.push(frame);
      rest = rest.subarray(rest[1]);
    }
    expect(entries.every(entry => entry.length > 17)).toBe(true);
    return { end, entries };
  };
  const pages = ['01', '00', '00', '01'].map(loadTrackPage);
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

  expect(openFrameSpeaker('Velmorax-App-12', { endFrame: false })('7E 09 21 00 01 00 00').at(-1)).not.toMatch(/^7e09/);
});

test('the JSON speaker lists its tracks in pages, and refuses invalid parameters', () => {
  const write = openSpeaker('Velmorax-App-26');
  const sendRequest = (method: string, param?: object) =>
    JSON.parse(String(write(Buffer.from(JSON.stringify({ method, id: 1, time: 1, param })))[0]));
  const pages = [1, 2, 3, 4].map(page => sendRequest('getTrackList', { page, size: 20 }).param);
  expect(pages.map(({ list, total }) => `${list.length}/${total}`)).toEqual(['20/45', '20/45', '5/45', '0/45']);
  expect(sendRequest('prev').param.currentTrack).toEqual(pages[2].list[4]);
  expect(sendRequest('setVolume', { value: 31 }).code).toBe(1);
  expect(sendRequest('setEq', { values: [1] }).code).toBe(1);
  expect(sendRequest('setPassword', { password: '12' }).param.for).toBeTruthy();
  expect(sendRequest('getState').param).toMatchObject({ volume: 12, password: '12', playing: true });
});
