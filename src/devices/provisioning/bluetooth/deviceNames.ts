/** Recognizes the kind of a device by its Bluetooth name. */

/** Whether the search should list the device. */
export const isSupportedDevice = (name: string): boolean => /velm|^(ko|bvn|qz)/i.test(name);

/** Whether the device is the speaker that is controlled with JSON messages. It is an audio device too. */
export const isJsonDevice = (name: string): boolean => name.trim().toLowerCase() === 'velmorax-app-26';

/** Whether the device is a speaker. */
export const isAudioDevice = (name: string): boolean => /^(velmorax?-app|ko|bvn|qz)/i.test(name);

/** Whether the device is certainly a Wi-Fi module, so that the app may connect to it without a tap. */
export const isConfigDevice = (name: string): boolean => !isAudioDevice(name) && /^velm/i.test(name);
