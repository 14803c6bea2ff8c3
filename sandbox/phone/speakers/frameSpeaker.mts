/** A simulated Bluetooth speaker that the app controls with binary frames. */
import { settings } from '../../../src/shell/settings.ts';
import { clamp } from '../../devices/parts/ranges.mts';
import type { ModuleFirmware } from '../types.mts';
import { getTrackIdAtOffset, createTracks } from './tracks.mts';

/** Tests can use these options to make the speaker misbehave. */
export interface FrameSpeakerOptions {
  /** Whether the speaker replies to the handshake with the right token. */
  token: 'right' | 'wrong';
  /** If this is false, the speaker never reports its firmware version. */
  version: boolean;
  /** If this is false, the speaker doesn't send the frame that marks the end of a page of tracks. */
  endFrame: boolean;
}

/**
 * A frame consists of the start byte 7E, the length of the whole frame, the content, and the sum of all these bytes.
 */
function createFrame(...content: number[]) {
  const bytes = [0x7e, content.length + 4, ...content];
  const sum = bytes.reduce((a, b) => a + b);
  return Buffer.from([...bytes, sum >> 8, sum & 0xff]);
}

const createZeroBytes = (count: number) => Array.from({ length: count }, () => 0);
const encodeText = (value: string, length: number) => [...Buffer.from(value.padEnd(length, '\0'), 'latin1')];
const decodeText = (bytes: Buffer) => bytes.toString('latin1').replace(/\0.*$/s, '');

/** The number of tracks in one page of the list. */
const PAGE_SIZE = 5;
/** The size of the largest notification at the smallest MTU, in bytes. */
const NOTIFICATION_SIZE = 20;
/** The codes of two sources in the status. */
const sources = { usb: 0x04, bluetooth: 0x14 };
const tracks = createTracks(12);
/**
 * Each encoded id contains the byte AF. With this byte, tests notice if the app changes the hexadecimal letters of an
 * id before it sends the id back.
 */
const encodeTrackId = (id: number) => [0x00, 0x0c, 0xaf, id];

/** The first byte of the content of each frame that the speaker sends. Only the status has no such byte. */
const frameTypes = {
  version: 0x1e,
  settings: 0x1f,
  name: 0x20,
  listedTrack: 0x21,
  endOfList: 0x22,
  currentTrack: 0x23,
  bands: 0x25,
  endOfPage: 0x27,
};

function createTrackFrame(id: number, name: string, kind: 'track' | 'folder') {
  const isAscii = /^[ -~]*$/.test(name);
  const encodedName = isAscii ? encodeText(name, name.length + 1) : Buffer.from(name, 'utf16le');
  const kindCode = kind === 'track' ? 0 : 1;
  const encodingCode = isAscii ? 0 : 1;
  const codes = [0, kindCode, encodingCode];
  return createFrame(frameTypes.listedTrack, ...createZeroBytes(4), ...encodeTrackId(id), ...codes, ...encodedName);
}

/**
 * Creates the firmware of a speaker, in version 1.2.1 or 1.2.2. Only version 1.2.2 has an equalizer and a track list.
 */
export const createFrameSpeaker =
  (firmware: 'V121' | 'V122', getOptions: () => FrameSpeakerOptions): ModuleFirmware =>
  notify => {
    const isNewer = firmware === 'V122';
    const version = encodeText(firmware, 4);
    const playback = {
      source: isNewer ? sources.usb : sources.bluetooth,
      playing: false,
      volume: 12,
      loop: 0x0f,
      effect: 0x09,
      track: 1,
    };
    const settingValues = { promptTone: true, passwordEnabled: false, name: 'VELMORAX', password: '0000' };
    /** The gain of each equalizer band in dB. Negative gains have the codes 9 (-1 dB) to 16 (-8 dB). */
    let bands = [3, 2, 0, 9, 10, 0, 1, 2, 4, 16];
    /**
     * The token with which the speaker replies to the app's handshake. Half a second after the handshake, the app reads
     * the token from the last notification. This may be a later status, so every status contains the token.
     */
    let token = 0;
    /** The number of tracks that the app has already requested. */
    let listedCount = 0;

    const reportStatus = ({ includesVersion = getOptions().version } = {}) => {
      const { source, playing, volume, loop, effect } = playback;
      const playingCode = playing ? 1 : 2;
      const versionBytes = includesVersion ? version : [];
      notify(createFrame(token >> 8, token & 0xff, source, playingCode, volume, loop, effect, ...versionBytes));
    };
    /** `hasChanged` is true in the reply to a change that the speaker has accepted. */
    const reportSettings = ({ hasChanged = false } = {}) => {
      const flags = [settingValues.promptTone, settingValues.passwordEnabled].map(Number);
      const password = encodeText(settingValues.password, 4);
      const content = [...flags, playback.volume, ...password, Number(hasChanged), ...createZeroBytes(3)];
      notify(createFrame(frameTypes.settings, ...content));
    };
    /** `hasChanged` is true in the reply to a new name that the speaker has accepted. */
    const reportName = ({ hasChanged = false } = {}) =>
      notify(createFrame(frameTypes.name, ...encodeText(settingValues.name, 10), Number(hasChanged)));
    const reportBands = () => notify(createFrame(frameTypes.bands, ...bands, 0));
    /** Reports the current track. Only newer speakers do this, and only for tracks on a USB stick. */
    const reportTrack = () => {
      const hasTracks = isNewer && playback.source === sources.usb;
      if (hasTracks)
        notify(createFrame(frameTypes.currentTrack, ...encodeTrackId(playback.track), ...createZeroBytes(5)));
    };
    const reportVersion = () => {
      if (getOptions().version) notify(createFrame(frameTypes.version, ...version));
    };

    const changePlayback = (changes: Partial<typeof playback>) => {
      Object.assign(playback, changes);
      reportStatus();
    };
    /** Plays a track. Reports the status last, because the app reads the status from the last notification. */
    const playTrack = (track: number) => {
      playback.track = track;
      reportTrack();
      changePlayback({ playing: true });
    };
    const togglePlayback = () => {
      if (playback.playing) changePlayback({ playing: false });
      else playTrack(playback.track);
    };
    /**
     * Changes the volume. Reports the settings in addition to the status, because the app reads the volume only from
     * the settings.
     */
    const changeVolume = (offset: number) => {
      changePlayback({ volume: clamp(playback.volume + offset, 0, 30) });
      reportSettings();
    };
    /** Creates commands that select a source, a loop mode or an effect. The same code then stands in the status. */
    const createPlaybackCommands = (field: 'source' | 'loop' | 'effect', ...codes: number[]) =>
      Object.fromEntries(codes.map(code => [code, () => changePlayback({ [field]: code })]));

    const changeName = (payload: Buffer) => {
      const name = decodeText(payload);
      const isValid = /^\w+$/.test(name);
      if (isValid) settingValues.name = name;
      reportName({ hasChanged: isValid });
    };
    const changePassword = (payload: Buffer) => {
      const password = decodeText(payload);
      const isValid = /^\d{1,4}$/.test(password);
      if (isValid) settingValues.password = password;
      reportSettings({ hasChanged: isValid });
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
    /** Sends the next page of the track list. If the second byte of the payload isn't 0, sends the first page. */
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
      const endType = listedCount < tracks.length ? frameTypes.endOfPage : frameTypes.endOfList;
      if (getOptions().endFrame) notify(createFrame(endType, ...createZeroBytes(4)));
    };

    /**
     * The handler of a command. If the command has a payload, this is a tuple of the payload's length in bytes and the
     * handler.
     */
    type Command = (() => void) | [length: number, handle: (payload: Buffer) => void];
    /** The commands that both firmware versions understand. The key is the first byte of the frame's content. */
    const commands: Record<number, Command> = {
      ...createPlaybackCommands('source', 0x03, 0x04, 0x14, 0x15, 0x16, 0x17),
      ...createPlaybackCommands('effect', 0x09, 0x0a, 0x0b, 0x0c, 0x0d, 0x0e),
      ...createPlaybackCommands('loop', 0x0f, 0x10, 0x11, 0x12, 0x13),
      0x01: togglePlayback,
      0x02: () => changePlayback({ playing: false }),
      0x05: () => changeVolume(1),
      0x06: () => changeVolume(-1),
      0x07: () => playTrack(getTrackIdAtOffset(playback.track, -1, tracks.length)),
      0x08: () => playTrack(getTrackIdAtOffset(playback.track, 1, tracks.length)),
      0x18: () => (settingValues.promptTone = !settingValues.promptTone),
      0x19: () => (settingValues.passwordEnabled = !settingValues.passwordEnabled),
      0x1a: [10, changeName],
      0x1b: [10, changePassword],
      0x1d: [10, payload => changePlayback({ volume: Math.min(payload[0]!, 30) })],
      0x1e: reportVersion,
      0x1f: () => reportSettings(),
      0x20: () => reportName(),
      // Selects the custom effect. The code of this effect is 0x27 in commands, but 0x0f in the status.
      0x27: () => changePlayback({ effect: 0x0f }),
      0xaa: [2, answerHandshake],
    };
    /** The commands that only firmware version 1.2.2 understands. */
    const newerCommands: Record<number, Command> = {
      0x21: [4, sendTrackPage],
      0x23: [10, playTrackById],
      // The reply doesn't contain the firmware version. The app sends this query after each status that contains the
      // version, so a reply with the version would cause an endless loop.
      0x24: () => reportStatus({ includesVersion: false }),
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
