/** The photos and animations of a simulated weather clock. */
import jpeg from 'jpeg-js';

import type { Device, CommandHandler } from '../device.mts';
import { numberBetween, createWriteHandlers, onOff, integerUpTo } from '../parts/ranges.mts';

export interface AlbumFormat {
  /** True if the clock stores photos as JPEG files. False if the clock stores raw pixels after a header of 4 bytes. */
  jpeg: boolean;
  width: number;
  height: number;
  slots: number;
}

const [NO_SUCH_SLOT, WRONG_PICTURE] = [1, 2];
/**
 * Creates the header of a photo with raw pixels: the height in bits 21 to 31, the width in bits 10 to 20, and always 4
 * in the bits below.
 */
const createPhotoHeader = ({ width, height }: AlbumFormat) => height * 2 ** 21 + width * 2 ** 10 + 4;

/** The colors of the two preinstalled photos: upper sky, lower sky, sun, hills. */
const scenes = [
  [0x3a2f7d, 0xf7a35c, 0xfff1c2, 0x2a2145],
  [0x3f8fe0, 0xcfeaff, 0xfffbe0, 0x3f9b5a],
] as const;

type Rgb = [red: number, green: number, blue: number];
const splitColor = (color: number): Rgb => [color >> 16, (color >> 8) & 255, color & 255];

/** `share` is the share of the second color, from 0 to 1. */
function mixColors(first: number, second: number, share: number) {
  const secondParts = splitColor(second);
  return splitColor(first).map((part, i) => Math.round(part + (secondParts[i]! - part) * share)) as Rgb;
}

/** Draws one of the preinstalled photos. Returns a file in the clock's format. */
function paintScene(format: AlbumFormat, [upperSky, lowerSky, sun, hills]: (typeof scenes)[number]) {
  const { width, height } = format;
  /** Four bytes for each pixel: red, green, blue and opacity. */
  const pixels = Buffer.alloc(4 * width * height);
  /** The header, and two bytes for each pixel. */
  const rawFile = Buffer.alloc(4 + 2 * width * height);
  rawFile.writeUInt32LE(createPhotoHeader(format));
  for (let i = 0; i < width * height; i++) {
    const [x, y] = [(i % width) / height, Math.floor(i / width) / height];
    const isHill = y > 0.74 + 0.06 * Math.sin(7 * x);
    const isSun = Math.hypot(x - 0.65, y - 0.45) < 0.12;
    let color = mixColors(upperSky, lowerSky, Math.min(1, y / 0.75));
    if (isHill) color = splitColor(hills);
    else if (isSun) color = splitColor(sun);
    const [red, green, blue] = color;
    pixels.set([red, green, blue, 255], 4 * i);
    // 5 bits for red, 6 bits for green, and 5 bits for blue.
    const shortColor = ((red >> 3) << 11) | ((green >> 2) << 5) | (blue >> 3);
    rawFile.writeUInt16BE(shortColor, 4 + 2 * i);
  }
  return format.jpeg ? jpeg.encode({ width, height, data: pixels }, 90).data : rawFile;
}

function isValidPhoto(format: AlbumFormat, file: Buffer) {
  if (!format.jpeg) {
    const expectedLength = 4 + 2 * format.width * format.height;
    return file.length === expectedLength && file.readUInt32LE() === createPhotoHeader(format);
  }
  try {
    const { width, height } = jpeg.decode(file);
    return width === format.width && height === format.height;
  } catch {
    return false;
  }
}

export function createAlbum(device: Device, format: AlbumFormat) {
  /**
   * For each used slot, a function that returns the photo file. The preinstalled photos are drawn only when a file is
   * requested, to keep tests fast.
   */
  const photos = new Map<number, () => Buffer>(scenes.map((scene, slot) => [slot, () => paintScene(format, scene)]));
  const albumState = [0, 1, 0, 5, 0, format.slots, format.width, format.height];
  /** The positions in `albumState` of the values that can change. `usedSlots` contains one bit for each slot. */
  const albumPositions = { usedSlots: 0, startsAutomatically: 1, secondsPerPhoto: 3, transition: 4 };
  const animations = ['Astronaut', '小猫', '', ''];
  const selectedAnimation = [0];

  const reportAlbum = () => {
    let usedSlots = 0;
    for (const slot of photos.keys()) usedSlots += 2 ** slot;
    albumState[albumPositions.usedSlots] = usedSlots;
    device.sendReport('PROWT', { method: 'img', param: albumState });
  };
  const reportAnimations = () =>
    device.sendReport('PROWT', { method: 'gif', name: animations, param: selectedAnimation[0] });

  const commandHandlers: Record<string, CommandHandler> = {
    img: reportAlbum,
    ...createWriteHandlers(
      albumState,
      {
        play_auto: [albumPositions.startsAutomatically, onOff],
        play_speed: [albumPositions.secondsPerPhoto, numberBetween(1, 30)],
        play_mode: [albumPositions.transition, integerUpTo(3)],
      },
      reportAlbum,
    ),
    img_del({ param }) {
      photos.delete(param as number);
      reportAlbum();
    },
    gif: reportAnimations,
    ...createWriteHandlers(
      selectedAnimation,
      { gif_switch: [0, integerUpTo(animations.length - 1)] },
      reportAnimations,
    ),
  };

  return {
    commandHandlers,
    getFiles: () => Object.fromEntries([...photos].map(([slot, createFile]) => [`photo${slot}`, createFile()])),
    /** Stores an uploaded photo. Returns 0 for success, or an error number. */
    saveFile(slot: number, file: Buffer) {
      let err = 0;
      if (slot >= format.slots) err = NO_SUCH_SLOT;
      else if (!isValidPhoto(format, file)) err = WRONG_PICTURE;
      else photos.set(slot, () => file);
      device.sendReport('PROWT', { method: 'img_upload', err });
      return err;
    },
    /**
     * Returns the photo at this path, or `undefined` if there is none. The path ends in ".jpg" even if the clock stores
     * raw pixels. Raw pixels are returned without their header.
     */
    readPhoto(path: string) {
      const slot = Number(/^\/photo\/(\d+)\.jpg$/.exec(path)?.[1]);
      const file = photos.get(slot)?.();
      return format.jpeg ? file : file?.subarray(4);
    },
  };
}
