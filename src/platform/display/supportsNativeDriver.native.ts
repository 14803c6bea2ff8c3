/**
 * Whether animations can use `useNativeDriver`, which runs them outside the JavaScript thread. Browsers can't, and log
 * a warning.
 */
export const supportsNativeDriver: boolean = true;
