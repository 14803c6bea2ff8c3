/** The speaker that is driven with short binary frames. */
import { settings } from '../../../src/shell/settings.ts';
import { clamp } from '../../devices/parts/ranges.mts';
import type { Firmware } from '../types.mts';
import { skip, tracksOf } from './tracks.mts';

/** How a test spoils these speakers. */
export interface FrameQuirks {
  /** What it answers to the handshake. */
  token: 'right' | 'wrong';
  /** False: it has only the short status, and does not answer the question for its version. */
  version: boolean;
  /** False: a page of tracks is never closed. */
  endFrame: boolean;
}

/** Start byte, length of the whole frame, content, and the sum of all that as two bytes. */
function frame(...content: number[]) {
  const bytes = [0x7e, content.length + 4, ...content];
  const sum = bytes.reduce((a, b) => a + b);
  return Buffer.from([...bytes, sum >> 8, sum & 0xff]);
}

const zeros = (count: number) => Array.from({ length: count }, () => 0);
const text = (value: string, length: number) => [...Buffer.from(value.padEnd(length, '\0'), 'latin1')];
const word = (bytes: Buffer) => bytes.toString('latin1').replace(/\0.*$/s, '');

const PAGE = 5;
/** What one notification carries over a link with the smallest MTU. */
const PIECE = 20;
const tracks = tracksOf(12);
/** Letters among its hex digits show whether an id comes back as it was given. */
const idBytes = (id: number) => [0x00, 0x0c, 0xaf, id];

function entry(id: number, name: string, kind: 'track' | 'folder') {
  const ascii = /^[ -~]*$/.test(name);
  const letters = ascii ? text(name, name.length + 1) : Buffer.from(name, 'utf16le');
  return frame(0x21, ...zeros(4), ...idBytes(id), 0, kind === 'track' ? 0 : 1, ascii ? 0 : 1, ...letters);
}

/** The equalizer and the track list came with V1.2.2. */
export const frameSpeaker =
  (firmware: 'V121' | 'V122', quirks: () => FrameQuirks): Firmware =>
  say => {
    const newer = firmware === 'V122';
    const version = text(firmware, 4);
    const now = { source: newer ? 0x04 : 0x14, playing: false, volume: 12, loop: 0x0f, effect: 0x09, track: 1 };
    const set = { tone: true, locked: false, name: 'VELMORAX', password: '0000' };
    /** 1 to 8 are gains, 9 to 16 stand for -1 to -8. */
    let bands = [3, 2, 0, 9, 10, 0, 1, 2, 4, 16];
    /** Every status carries it: the app reads it half a second later, when another status may have been said. */
    let token = 0;
    let listed = 0;

    const status = (long = quirks().version) => {
      const { source, playing, volume, loop, effect } = now;
      say(frame(token >> 8, token & 0xff, source, playing ? 1 : 2, volume, loop, effect, ...(long ? version : [])));
    };
    const tellSettings = (changed = 0) => {
      const flags = [set.tone, set.locked].map(Number);
      say(frame(0x1f, ...flags, now.volume, ...text(set.password, 4), changed, ...zeros(3)));
    };
    const tellName = (changed = 0) => say(frame(0x20, ...text(set.name, 10), changed));
    const tellBands = () => say(frame(0x25, ...bands, 0));
    const tellTrack = () => newer && now.source === 0x04 && say(frame(0x23, ...idBytes(now.track), ...zeros(5)));

    const change = (to: Partial<typeof now>) => {
      Object.assign(now, to);
      status();
    };
    /** The status comes last, since reading gives what was said last. */
    const play = (track: number) => {
      now.track = track;
      tellTrack();
      change({ playing: true });
    };
    /** The app takes the volume from the settings only. */
    const step = (by: number) => {
      change({ volume: clamp(now.volume + by, 0, 30) });
      tellSettings();
    };
    const selects = (field: 'source' | 'loop' | 'effect', ...codes: number[]) =>
      Object.fromEntries(codes.map(code => [code, () => change({ [field]: code })]));

    /** By command byte; those with a payload name its length. */
    type Command = (() => void) | [length: number, act: (payload: Buffer) => void];
    const commands: Record<number, Command> = {
      ...selects('source', 0x03, 0x04, 0x14, 0x15, 0x16, 0x17),
      ...selects('effect', 0x09, 0x0a, 0x0b, 0x0c, 0x0d, 0x0e),
      ...selects('loop', 0x0f, 0x10, 0x11, 0x12, 0x13),
      0x01: () => (now.playing ? change({ playing: false }) : play(now.track)),
      0x02: () => change({ playing: false }),
      0x05: () => step(1),
      0x06: () => step(-1),
      0x07: () => play(skip(now.track, -1, tracks.length)),
      0x08: () => play(skip(now.track, 1, tracks.length)),
      0x18: () => (set.tone = !set.tone),
      0x19: () => (set.locked = !set.locked),
      0x1a: [
        10,
        payload => {
          const fits = /^\w+$/.test(word(payload));
          if (fits) set.name = word(payload);
          tellName(Number(fits));
        },
      ],
      0x1b: [
        10,
        payload => {
          const fits = /^\d{1,4}$/.test(word(payload));
          if (fits) set.password = word(payload);
          tellSettings(Number(fits));
        },
      ],
      0x1d: [10, payload => change({ volume: Math.min(payload[0]!, 30) })],
      0x1e: () => quirks().version && say(frame(0x1e, ...version)),
      0x1f: () => tellSettings(),
      0x20: () => tellName(),
      0x27: () => change({ effect: 0x0f }),
      0xaa: [
        2,
        payload => {
          const { factor, addend, mask } = settings.speakerToken;
          const right = ((factor * payload.readUInt16BE() + addend) ^ mask) & 0xffff;
          token = quirks().token === 'right' ? right : right ^ 0xffff;
          status();
        },
      ],
    };
    const newerCommands: Record<number, Command> = {
      0x21: [
        4,
        payload => {
          if (payload[1]) listed = 0;
          const page = tracks.slice(listed, listed + PAGE).map(({ id, name }) => entry(id, name, 'track'));
          if (!listed) page.unshift(entry(0, 'MUSIC', 'folder'));
          listed += PAGE;
          for (const bytes of page)
            for (let at = 0; at < bytes.length; at += PIECE) say(bytes.subarray(at, at + PIECE));
          if (quirks().endFrame) say(frame(listed < tracks.length ? 0x27 : 0x22, ...zeros(4)));
        },
      ],
      0x23: [
        10,
        payload => {
          const track = tracks.find(({ id }) => payload.subarray(0, 4).equals(Buffer.from(idBytes(id))));
          if (track) play(track.id);
        },
      ],
      // The app asks this after every long status, so a long one here would never let it end.
      0x24: () => status(false),
      0x25: [
        10,
        payload => {
          if (payload.every(code => code <= 16)) bands = [...payload];
          tellBands();
        },
      ],
      0x26: tellBands,
    };

    return bytes => {
      if (!bytes.equals(frame(...bytes.subarray(2, -2)))) return;
      const command = commands[bytes[2]!] ?? (newer ? newerCommands[bytes[2]!] : undefined);
      if (!command) return;
      const [length, act] = Array.isArray(command) ? command : [0, command];
      if (bytes.length === length + 5) act(bytes.subarray(3, -2));
    };
  };
