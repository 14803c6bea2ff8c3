/** A radio that is on, and finds nobody. A device that is asked for by its id takes the link, and says nothing. */
const { mockNativeModule } = require('../play');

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
