import { requireOptionalNativeModule } from 'expo';

interface PhoneDownloads {
  /**
   * Copies a file of the app into the phone's downloads folder. Replaces a file that the app saved there before under
   * the same name. Does nothing before Android 10, where this would need a permission.
   */
  save(name: string, type: string, source: string): Promise<void>;
}

/** `null` on an iPhone, which has no such folder. */
export default requireOptionalNativeModule<PhoneDownloads>('PhoneDownloads');
