/** Mocks a phone in a Wi-Fi network without any devices. */
const { mockExpoModule, mockNativeModule } = require('../mockNativeModules');

const wifi = { type: 'wifi', isConnected: true, details: { ssid: 'Home', frequency: 2412, ipAddress: '127.0.0.1' } };
mockNativeModule('RNCNetInfo', {
  getCurrentState: async () => wifi,
  configure() {},
  addListener() {},
  removeListeners() {},
});

mockExpoModule('PhoneNet', {
  open: async port => ({ socket: 1, port: port || 50_000 }),
  send: async () => {},
  burst: async () => {},
  close() {},
  join: async () => {},
  bindToWifi: async () => {},
  leave: async () => {},
});
