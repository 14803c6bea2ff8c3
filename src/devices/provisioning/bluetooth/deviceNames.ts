/** Recognizes the kind of a device by its Bluetooth name. */
import { findSpeakerRoute } from '../../kit/phone/findSpeakerRoute';

/** Whether the search should list the device. */
export const isSupportedDevice = (name: string): boolean => /velm|^(ko|bvn|qz)/i.test(name);

/** Whether the device is certainly a Wi-Fi module, so that the app may connect to it without a tap. */
export const isConfigDevice = (name: string): boolean => !findSpeakerRoute(name) && /^velm/i.test(name);
