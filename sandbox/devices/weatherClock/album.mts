/** The clock's photos and animations. */
import jpeg from 'jpeg-js';

import type { Device, Reaction } from '../device.mts';
import { between, checkedWrites, onOff, upTo } from '../parts/ranges.mts';

export interface AlbumForm {
  /** False: it takes raw pixels behind a header word. */
  jpeg: boolean;
  width: number;
  height: number;
  slots: number;
}

const [NO_SUCH_SLOT, WRONG_PICTURE] = [1, 2];
const header = ({ width, height }: AlbumForm) => height * 2 ** 21 + width * 2 ** 10 + 4;

/** Sky above and below, sun and hills of the photos that it comes with. */
const scenes = [
  [0x3a2f7d, 0xf7a35c, 0xfff1c2, 0x2a2145],
  [0x3f8fe0, 0xcfeaff, 0xfffbe0, 0x3f9b5a],
] as const;

function paint(form: AlbumForm, [above, below, sun, hills]: (typeof scenes)[number]) {
  const { width, height } = form;
  const data = Buffer.alloc(4 * width * height);
  const raw = Buffer.alloc(4 + 2 * width * height);
  raw.writeUInt32LE(header(form));
  for (let i = 0; i < width * height; i++) {
    const [x, y] = [(i % width) / height, Math.floor(i / width) / height];
    const flat = y > 0.74 + 0.06 * Math.sin(7 * x) ? hills : Math.hypot(x - 0.65, y - 0.45) < 0.12 ? sun : undefined;
    const [r, g, b] = [16, 8, 0].map(shift => {
      const [from, to] = [((flat ?? above) >> shift) & 255, ((flat ?? below) >> shift) & 255];
      return Math.round(from + (to - from) * Math.min(1, y / 0.75));
    }) as [number, number, number];
    data.set([r, g, b, 255], 4 * i);
    raw.writeUInt16BE(((r >> 3) << 11) | ((g >> 2) << 5) | (b >> 3), 4 + 2 * i);
  }
  return form.jpeg ? jpeg.encode({ width, height, data }, 90).data : raw;
}

function fits(form: AlbumForm, file: Buffer) {
  if (!form.jpeg) return file.length === 4 + 2 * form.width * form.height && file.readUInt32LE() === header(form);
  try {
    const { width, height } = jpeg.decode(file);
    return width === form.width && height === form.height;
  } catch {
    return false;
  }
}

export function album(device: Device, form: AlbumForm) {
  /** Its own are painted only when they are asked for: every test opens a desk. */
  const photos = new Map<number, () => Buffer>(scenes.map((scene, slot) => [slot, () => paint(form, scene)]));
  /** Filled slots as bits, plays by itself, unused, seconds for each photo, effect, slots, width, height. */
  const state = [0, 1, 0, 5, 0, form.slots, form.width, form.height];
  const animations = ['Astronaut', '小猫', '', ''];
  const chosen = [0];

  const tell = () => {
    state[0] = [...photos.keys()].reduce((mask, slot) => mask + 2 ** slot, 0);
    device.say('PROWT', { method: 'img', param: state });
  };
  const tellAnimations = () => device.say('PROWT', { method: 'gif', name: animations, param: chosen[0] });

  const methods: Record<string, Reaction> = {
    img: tell,
    ...checkedWrites(state, { play_auto: [1, onOff], play_speed: [3, between(1, 30)], play_mode: [4, upTo(3)] }, tell),
    img_del({ param }) {
      photos.delete(param as number);
      tell();
    },
    gif: tellAnimations,
    ...checkedWrites(chosen, { gif_switch: [0, upTo(animations.length - 1)] }, tellAnimations),
  };

  return {
    methods,
    files: () => Object.fromEntries([...photos].map(([slot, file]) => [`photo${slot}`, file()])),
    /** Gives the error number. */
    keep(slot: number, file: Buffer) {
      const err = slot >= form.slots ? NO_SUCH_SLOT : fits(form, file) ? 0 : WRONG_PICTURE;
      if (!err) photos.set(slot, () => file);
      device.say('PROWT', { method: 'img_upload', err });
      return err;
    },
    /** Raw pixels come under the same name, and without their header. */
    read: (path: string) =>
      photos
        .get(Number(/^\/photo\/(\d+)\.jpg$/.exec(path)?.[1]))?.()
        .subarray(form.jpeg ? 0 : 4),
  };
}
