/** Lets the user pick a photo, and crops and reads it. In a browser, the picker is a file dialog. */

export interface Size {
  width: number;
  height: number;
}
export interface Area extends Size {
  x: number;
  y: number;
}

/** `width`, `height` and all areas refer to the upright photo, even if the file stores it rotated. */
export interface Photo extends Size {
  uri: string;
}

export interface Photos {
  /** `undefined` if the user picked no photo. Rejects if the file isn't an image. */
  pick(): Promise<Photo | undefined>;
  /** Cuts out `area`, scales it to `size`, and resolves to the URL of a new JPEG image. */
  crop(uri: string, area: Area, size: Size): Promise<string>;
  read(uri: string): Promise<Uint8Array>;
}

/** Loads an image element, which rotates the photo according to its metadata, also when it is drawn on a canvas. */
async function loadImage(src: string): Promise<HTMLImageElement> {
  const image = Object.assign(new Image(), { src });
  await image.decode();
  return image;
}

const chooseFile = () =>
  new Promise<File | undefined>(resolve => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept: 'image/*' });
    for (const event of ['change', 'cancel']) input.addEventListener(event, () => resolve(input.files?.[0]));
    input.click();
  });

/** A browser keeps a file in memory for as long as it has an object URL, so only the latest photo has one. */
let lastPickedUrl = '';

export const photos = {
  async pick() {
    const file = await chooseFile();
    if (!file) return undefined;
    URL.revokeObjectURL(lastPickedUrl);
    const uri = URL.createObjectURL(file);
    lastPickedUrl = uri;
    const { naturalWidth: width, naturalHeight: height } = await loadImage(uri);
    return { uri, width, height };
  },
  async crop(uri, area, { width, height }) {
    const canvas = Object.assign(document.createElement('canvas'), { width, height });
    const context = canvas.getContext('2d')!;
    context.imageSmoothingQuality = 'high';
    context.drawImage(await loadImage(uri), area.x, area.y, area.width, area.height, 0, 0, width, height);
    return canvas.toDataURL('image/jpeg', 0.95);
  },
  read: async uri => new Uint8Array(await (await fetch(uri)).arrayBuffer()),
} satisfies Photos;
