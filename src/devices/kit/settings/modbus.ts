/** The rates at which a Wi-Fi module can speak to the controller behind it. */
export const baudRates = [9600, 14400, 19200, 38400, 56000, 57600, 115200];
