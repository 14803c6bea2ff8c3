/** A simulated speaker that is controlled with binary frames. */
import { settings } from '../../../src/shell/settings.ts';
import { clamp } from '../../devices/parts/ranges.mts';
import type { ModuleFirmware } from '../types.mts';
import { offsetTrackId, createTracks } from './tracks.mts';

/** Tests can use these options to make the speaker misbehave. */
export interface FrameSpeakerOptions {
  /** Whether the speaker answers the handshake with the right token. */
  token: 'right' | 'wrong';
  /** False: the status doesn't include the firmware version, and the version query gets no reply. */
  version: boolean;
  /** False: the frame that ends a page of tracks is never sent. */
  endFrame: boolean;
}

/** A frame consists of the start byte, its total length, the content, and the sum of all these bytes as two bytes. */
function createFrame(...content: number[]) {
  const bytes = [0x7e, content.length + 4, ...content];
  const sum = bytes.reduce((a, b) => a + b);
  return Buffer.from([...bytes, sum >> 8, sum & 0xff]);
}

const zeroBytes = (count: number) => Array.from({ length: count }, () => 0);
const encodeText = (value: string, length: number) => [...Buffer.from(value.padEnd(length, '\0'), 'latin1')];
const decodeText = (bytes: Buffer) => bytes.toString('latin1').replace(/\0.*$/s, '');

const PAGE_SIZE = 5;
/** Bytes in one notification at the smallest MTU. */
const NOTIFICATION_SIZE = 20;
const tracks = createTracks(12);
/** Contains hex digits that are letters, to test whether the app sends an id back unchanged. */
const encodeTrackId = (id: number) => [0x00, 0x0c, 0xaf, id];

function createTrackFrame(id: number, name: string, kind: 'track' | 'folder') {
  const isAscii = /^[ -~]*$/.test(name);
  const encodedName = isAscii ? encodeText(name, name.length + 1) : Buffer.from(name, 'utf16le');
  const kindCode = kind === 'track' ? 0 : 1;
  const encodingCode = isAscii ? 0 : 1;
  return createFrame(0x21, ...zeroBytes(4), ...encodeTrackId(id), 0, kindCode, encodingCode, ...encodedName);
}

/** Only V1.2.2 has an equalizer and a track list. */
export const createFrameSpeaker =
  (firmware: 'V121' | 'V122', getOptions: () => FrameSpeakerOptions): ModuleFirmware =>
  notify => {
    const isNewer = firmware === 'V122';
    const version = encodeText(firmware, 4);
    const playback = { source: isNewer ? 0x04 : 0x14, playing: false, volume: 12, loop: 0x0f, effect: 0x09, track: 1 };
    const settingValues = { tone: true, locked: false, name: 'VELMORAX', password: '0000' };
    /** The gain of each equalizer band. The codes 9 to 16 mean -1 to -8. */
    let bands = [3, 2, 0, 9, 10, 0, 1, 2, 4, 16];
    /**
     * The answer to the handshake. Every status includes it, because the app reads the last notification half a second
     * after the handshake, and another status may have been sent by then.
     */
    let token = 0;
    let listedCount = 0;

    const reportStatus = (includesVersion = getOptions().version) => {
      const { source, playing, volume, loop, effect } = playback;
      const playingCode = playing ? 1 : 2;
      const versionBytes = includesVersion ? version : [];
      notify(createFrame(token >> 8, token & 0xff, source, playingCode, volume, loop, effect, ...versionBytes));
    };
    const reportSettings = (isConfirmed = 0) => {
      const flags = [settingValues.tone, settingValues.locked].map(Number);
      const password = encodeText(settingValues.password, 4);
      notify(createFrame(0x1f, ...flags, playback.volume, ...password, isConfirmed, ...zeroBytes(3)));
    };
    const reportName = (isConfirmed = 0) =>
      notify(createFrame(0x20, ...encodeText(settingValues.name, 10), isConfirmed));
    const reportBands = () => notify(createFrame(0x25, ...bands, 0));
    const reportTrack = () => {
      const hasTracks = isNewer && playback.source === 0x04;
      if (hasTracks) notify(createFrame(0x23, ...encodeTrackId(playback.track), ...zeroBytes(5)));
    };
    const reportVersion = () => {
      if (getOptions().version) notify(createFrame(0x1e, ...version));
    };

    const changePlayback = (changes: Partial<typeof playback>) => {
      Object.assign(playback, changes);
      reportStatus();
    };
    /** Sends the status last, because the app reads the last notification as the status. */
    const playTrack = (track: number) => {
      playback.track = track;
      reportTrack();
      changePlayback({ playing: true });
    };
    const togglePlayback = () => {
      if (playback.playing) changePlayback({ playing: false });
      else playTrack(playback.track);
    };
    /** Also reports the settings, because the app reads the volume only from them. */
    const changeVolume = (offset: number) => {
      changePlayback({ volume: clamp(playback.volume + offset, 0, 30) });
      reportSettings();
    };
    const createPlaybackCommands = (field: 'source' | 'loop' | 'effect', ...codes: number[]) =>
      Object.fromEntries(codes.map(code => [code, () => changePlayback({ [field]: code })]));

    const changeName = (payload: Buffer) => {
      const name = decodeText(payload);
      const isValid = /^\w+$/.test(name);
      if (isValid) settingValues.name = name;
      reportName(Number(isValid));
    };
    const changePassword = (payload: Buffer) => {
      const password = decodeText(payload);
      const isValid = /^\d{1,4}$/.test(password);
      if (isValid) settingValues.password = password;
      reportSettings(Number(isValid));
    };
    const answerHandshake = (payload: Buffer) => {
      const { factor, addend, mask } = settings.speakerToken;
      const correctToken = ((factor * payload.readUInt16BE() + addend) ^ mask) & 0xffff;
      token = getOptions().token === 'right' ? correctToken : correctToken ^ 0xffff;
      reportStatus();
    };
    const changeBands = (payload: Buffer) => {
      if (payload.every(code => code <= 16)) bands = [...payload];
      reportBands();
    };
    const playTrackById = (payload: Buffer) => {
      const encodedId = payload.subarray(0, 4);
      const track = tracks.find(({ id }) => encodedId.equals(Buffer.from(encodeTrackId(id))));
      if (track) playTrack(track.id);
    };
    /** Sends the next tracks of the list, or the first ones if the second byte of the request isn't 0. */
    const sendTrackPage = (payload: Buffer) => {
      if (payload[1]) listedCount = 0;
      const page = tracks
        .slice(listedCount, listedCount + PAGE_SIZE)
        .map(({ id, name }) => createTrackFrame(id, name, 'track'));
      if (listedCount === 0) page.unshift(createTrackFrame(0, 'MUSIC', 'folder'));
      listedCount += PAGE_SIZE;
      for (const frame of page)
        for (let offset = 0; offset < frame.length; offset += NOTIFICATION_SIZE)
          notify(frame.subarray(offset, offset + NOTIFICATION_SIZE));
      const hasMoreTracks = listedCount < tracks.length;
      if (getOptions().endFrame) notify(createFrame(hasMoreTracks ? 0x27 : 0x22, ...zeroBytes(4)));
    };

    /** The handlers by command byte. For a command with a payload, the length of the payload comes first. */
    type Command = (() => void) | [length: number, handle: (payload: Buffer) => void];
    const commands: Record<number, Command> = {
      ...createPlaybackCommands('source', 0x03, 0x04, 0x14, 0x15, 0x16, 0x17),
      ...createPlaybackCommands('effect', 0x09, 0x0a, 0x0b, 0x0c, 0x0d, 0x0e),
      ...createPlaybackCommands('loop', 0x0f, 0x10, 0x11, 0x12, 0x13),
      0x01: togglePlayback,
      0x02: () => changePlayback({ playing: false }),
      0x05: () => changeVolume(1),
      0x06: () => changeVolume(-1),
      0x07: () => playTrack(offsetTrackId(playback.track, -1, tracks.length)),
      0x08: () => playTrack(offsetTrackId(playback.track, 1, tracks.length)),
      0x18: () => (settingValues.tone = !settingValues.tone),
      0x19: () => (settingValues.locked = !settingValues.locked),
      0x1a: [10, changeName],
      0x1b: [10, changePassword],
      0x1d: [10, payload => changePlayback({ volume: Math.min(payload[0]!, 30) })],
      0x1e: reportVersion,
      0x1f: () => reportSettings(),
      0x20: () => reportName(),
      0x27: () => changePlayback({ effect: 0x0f }),
      0xaa: [2, answerHandshake],
    };
    const newerCommands: Record<number, Command> = {
      0x21: [4, sendTrackPage],
      0x23: [10, playTrackById],
      // The app sends this query after every status with a version. A reply with a version would cause an endless loop.
      0x24: () => reportStatus(false),
      0x25: [10, changeBands],
      0x26: reportBands,
    };

    return bytes => {
      const content = bytes.subarray(2, -2);
      const isFrameValid = bytes.equals(createFrame(...content));
      if (!isFrameValid) return;
      const commandByte = content[0]!;
      const payload = content.subarray(1);
      const command = commands[commandByte] ?? (isNewer ? newerCommands[commandByte] : undefined);
      if (!command) return;
      const [length, handle] = Array.isArray(command) ? command : [0, command];
      if (payload.length === length) handle(payload);
    };
  };
