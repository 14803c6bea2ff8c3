/**
 * Mocks Bluetooth. It is on, and a scan finds nothing. Every connection succeeds, but the device never sends anything.
 */
const { mockNativeModule } = require('../mockNativeModules');

const addListener = () => ({ remove() {} });
const disconnectListeners = new Set();
mockNativeModule('BleManager', {
  start: (_options, done) => done(),
  checkState: done => done('on'),
  scan: (_options, done) => done(),
  stopScan: done => done(),
  connect: (_id, _options, done) => done(),
  disconnect(peripheral, _force, done) {
    done();
    for (const listener of disconnectListeners) listener({ peripheral });
  },
  requestMTU: (_id, mtu, done) => done(null, mtu),
  getMaximumWriteValueLengthForWithoutResponse: (_id, done) => done(null, 509),
  retrieveServices: (_id, _services, done) => done(null, { characteristics: [] }),
  startNotification: (_id, _service, _characteristic, done) => done(),
  stopNotification: (_id, _service, _characteristic, done) => done(),
  write: (_id, _service, _characteristic, _bytes, _longest, done) => done(),
  onDidUpdateState: addListener,
  onDiscoverPeripheral: addListener,
  onDisconnectPeripheral(listener) {
    disconnectListeners.add(listener);
    return { remove: () => disconnectListeners.delete(listener) };
  },
  onDidUpdateValueForCharacteristic: addListener,
});
