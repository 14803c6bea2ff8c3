/** A phone in a Wi-Fi where no device answers. */
const { playExpoModule, playNativeModule } = require('../play');

const wifi = { type: 'wifi', isConnected: true, details: { ssid: 'Home', frequency: 2412, ipAddress: '127.0.0.1' } };
playNativeModule('RNCNetInfo', {
  getCurrentState: async () => wifi,
  configure() {},
  addListener() {},
  removeListeners() {},
});

playExpoModule('PhoneNet', {
  open: async port => ({ socket: 1, port: port || 50_000 }),
  send: async () => {},
  burst: async () => {},
  close() {},
  join: async () => {},
  bindToWifi: async () => {},
  leave: async () => {},
});
