/** A channel's address is that of its controller with a number behind: the Wi-Fi module, which all share, has none. */
export const moduleAddress = (mac: string): string => mac.split('_')[0]!;
