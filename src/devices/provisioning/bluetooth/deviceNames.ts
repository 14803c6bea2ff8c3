/** What an advertised name says about the device behind it. */
export const isListed = (name: string): boolean => /velm|^(ko|bvn|qz)/i.test(name);

/** The speaker that speaks JSON; it is an audio device too. */
export const isJsonDevice = (name: string): boolean => name.trim().toLowerCase() === 'velmorax-app-26';

export const isAudioDevice = (name: string): boolean => /^(velmorax?-app|ko|bvn|qz)/i.test(name);

/** Surely a module that can be put on Wi-Fi. */
export const isConfigDevice = (name: string): boolean => !isAudioDevice(name) && /^velm/i.test(name);
