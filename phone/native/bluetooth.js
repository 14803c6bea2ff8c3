/** A radio that is on, and finds nobody. A device that is asked for by its id takes the link, and says nothing. */
const { playNativeModule } = require('../play');

const listens = () => ({ remove() {} });
const hearEnd = new Set();
playNativeModule('BleManager', {
  start: (_options, done) => done(),
  checkState: done => done('on'),
  scan: (_options, done) => done(),
  stopScan: done => done(),
  connect: (_id, _options, done) => done(),
  disconnect(peripheral, _force, done) {
    done();
    for (const tell of hearEnd) tell({ peripheral });
  },
  requestMTU: (_id, mtu, done) => done(null, mtu),
  getMaximumWriteValueLengthForWithoutResponse: (_id, done) => done(null, 509),
  retrieveServices: (_id, _services, done) => done(null, { characteristics: [] }),
  startNotification: (_id, _service, _characteristic, done) => done(),
  stopNotification: (_id, _service, _characteristic, done) => done(),
  write: (_id, _service, _characteristic, _bytes, _longest, done) => done(),
  onDidUpdateState: listens,
  onDiscoverPeripheral: listens,
  onDisconnectPeripheral(listener) {
    hearEnd.add(listener);
    return { remove: () => hearEnd.delete(listener) };
  },
  onDidUpdateValueForCharacteristic: listens,
});
