/** The user's photos: one is picked, a part of it cut out, and read. In a browser the library is the file dialog. */
export interface Size {
  width: number;
  height: number;
}
export interface Area extends Size {
  x: number;
  y: number;
}

/** Its size, and every area of it, are those of the upright photo, however it was stored. */
export interface Photo extends Size {
  uri: string;
}

export interface Photos {
  /** Nothing when the user has picked none. Fails for what is no picture. */
  pick(): Promise<Photo | undefined>;
  /** Gives the address of a new JPEG file: that part, stretched to that size. */
  crop(uri: string, area: Area, size: Size): Promise<string>;
  read(uri: string): Promise<Uint8Array>;
}

/** An image element turns a photo as its metadata say, for drawing on a canvas too. */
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

/** A browser holds a file for as long as it has an address, so only the latest keeps one. */
let lastPickedUrl = '';

export const photos = {
  async pick() {
    const file = await chooseFile();
    if (!file) return undefined;
    URL.revokeObjectURL(lastPickedUrl);
    const uri = (lastPickedUrl = URL.createObjectURL(file));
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
