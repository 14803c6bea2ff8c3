/** The clock's photos and animations. */
import jpeg from 'jpeg-js';

import type { Device, CommandHandler } from '../device.mts';
import { between, createWriteHandlers, onOff, upTo } from '../parts/ranges.mts';

export interface AlbumFormat {
  /** False: it takes raw pixels behind a header word. */
  jpeg: boolean;
  width: number;
  height: number;
  slots: number;
}

const [NO_SUCH_SLOT, WRONG_PICTURE] = [1, 2];
const createHeader = ({ width, height }: AlbumFormat) => height * 2 ** 21 + width * 2 ** 10 + 4;

/** Sky above and below, sun and hills of the photos that it comes with. */
const scenes = [
  [0x3a2f7d, 0xf7a35c, 0xfff1c2, 0x2a2145],
  [0x3f8fe0, 0xcfeaff, 0xfffbe0, 0x3f9b5a],
] as const;

function paintScene(format: AlbumFormat, [above, below, sun, hills]: (typeof scenes)[number]) {
  const { width, height } = format;
  const data = Buffer.alloc(4 * width * height);
  const raw = Buffer.alloc(4 + 2 * width * height);
  raw.writeUInt32LE(createHeader(format));
  for (let i = 0; i < width * height; i++) {
    const [x, y] = [(i % width) / height, Math.floor(i / width) / height];
    const solidColor =
      y > 0.74 + 0.06 * Math.sin(7 * x) ? hills : Math.hypot(x - 0.65, y - 0.45) < 0.12 ? sun : undefined;
    const [r, g, b] = [16, 8, 0].map(shift => {
      const [from, to] = [((solidColor ?? above) >> shift) & 255, ((solidColor ?? below) >> shift) & 255];
      return Math.round(from + (to - from) * Math.min(1, y / 0.75));
    }) as [number, number, number];
    data.set([r, g, b, 255], 4 * i);
    raw.writeUInt16BE(((r >> 3) << 11) | ((g >> 2) << 5) | (b >> 3), 4 + 2 * i);
  }
  return format.jpeg ? jpeg.encode({ width, height, data }, 90).data : raw;
}

function isValidPhoto(format: AlbumFormat, file: Buffer) {
  if (!format.jpeg)
    return file.length === 4 + 2 * format.width * format.height && file.readUInt32LE() === createHeader(format);
  try {
    const { width, height } = jpeg.decode(file);
    return width === format.width && height === format.height;
  } catch {
    return false;
  }
}

export function createAlbum(device: Device, format: AlbumFormat) {
  /** Its own are painted only when they are asked for: every test opens a desk. */
  const photos = new Map<number, () => Buffer>(scenes.map((scene, slot) => [slot, () => paintScene(format, scene)]));
  /** Filled slots as bits, plays by itself, unused, seconds for each photo, effect, slots, width, height. */
  const albumState = [0, 1, 0, 5, 0, format.slots, format.width, format.height];
  const animations = ['Astronaut', '小猫', '', ''];
  const selectedAnimation = [0];

  const reportAlbum = () => {
    albumState[0] = [...photos.keys()].reduce((mask, slot) => mask + 2 ** slot, 0);
    device.sendReport('PROWT', { method: 'img', param: albumState });
  };
  const reportAnimations = () =>
    device.sendReport('PROWT', { method: 'gif', name: animations, param: selectedAnimation[0] });

  const methods: Record<string, CommandHandler> = {
    img: reportAlbum,
    ...createWriteHandlers(
      albumState,
      { play_auto: [1, onOff], play_speed: [3, between(1, 30)], play_mode: [4, upTo(3)] },
      reportAlbum,
    ),
    img_del({ param }) {
      photos.delete(param as number);
      reportAlbum();
    },
    gif: reportAnimations,
    ...createWriteHandlers(selectedAnimation, { gif_switch: [0, upTo(animations.length - 1)] }, reportAnimations),
  };

  return {
    methods,
    files: () => Object.fromEntries([...photos].map(([slot, file]) => [`photo${slot}`, file()])),
    /** Gives the error number. */
    saveFile(slot: number, file: Buffer) {
      const err = slot >= format.slots ? NO_SUCH_SLOT : isValidPhoto(format, file) ? 0 : WRONG_PICTURE;
      if (!err) photos.set(slot, () => file);
      device.sendReport('PROWT', { method: 'img_upload', err });
      return err;
    },
    /** Raw pixels come under the same name, and without their header. */
    readPhoto: (path: string) =>
      photos
        .get(Number(/^\/photo\/(\d+)\.jpg$/.exec(path)?.[1]))?.()
        .subarray(format.jpeg ? 0 : 4),
  };
}
