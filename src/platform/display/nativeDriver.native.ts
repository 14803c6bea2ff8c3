/** Whether animations can run beside the app's own code: a phone can, a browser warns. */
export const nativeDriver: boolean = true;
