/**
 * Lets the user pick a photo, and crops and reads it. The resulting files are in the cache, which the system may clear.
 */
import { File } from 'expo-file-system';
import { ImageManipulator, type ImageManipulatorContext, SaveFormat } from 'expo-image-manipulator';
import { launchImageLibraryAsync } from 'expo-image-picker';

import type { Photo, Photos } from './photos';

/**
 * The longest side of the photo that the user crops, in pixels. The clocks that show the photos have far fewer pixels.
 * A whole photo of 50 megapixels would need 200 MB of memory.
 */
const maxSide = 2000;

async function saveAsJpeg(context: ImageManipulatorContext): Promise<Photo> {
  try {
    const image = await context.renderAsync();
    return await image.saveAsync({ format: SaveFormat.JPEG, compress: 0.95 }).finally(() => image.release());
  } finally {
    context.release();
  }
}

export const photos = {
  async pick() {
    const { assets } = await launchImageLibraryAsync({ mediaTypes: 'images', quality: 0.9, selectionLimit: 1 });
    const uri = assets?.[0]?.uri;
    // Save a copy that is upright and has no metadata, because picker, image view and cropper may interpret the
    // metadata differently.
    return uri ? saveAsJpeg(ImageManipulator.manipulate(uri, { maxWidth: maxSide, maxHeight: maxSide })) : undefined;
  },
  async crop(uri, { x: originX, y: originY, ...part }, { width, height }) {
    const context = ImageManipulator.manipulate(uri);
    context.crop({ originX, originY, ...part }).resize({ width, height });
    return (await saveAsJpeg(context)).uri;
  },
  read: async uri => new File(uri).bytes(),
} satisfies Photos;
