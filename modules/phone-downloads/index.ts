import { requireOptionalNativeModule } from 'expo';

interface PhoneDownloads {
  /**
   * Copies a file of the app into the phone's downloads, over the app's own file of that name. Before Android 10 that takes
   * a permission, and nothing happens.
   */
  save(name: string, type: string, source: string): Promise<void>;
}

/** Android's alone: an iPhone has no such folder. */
export default requireOptionalNativeModule<PhoneDownloads>('PhoneDownloads');
