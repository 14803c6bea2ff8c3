/** A radio that is on, and finds nobody. */
const { playNativeModule } = require('../play');

const listens = () => ({ remove() {} });
playNativeModule('BleManager', {
  start: (_options, done) => done(),
  checkState: done => done('on'),
  scan: (_options, done) => done(),
  stopScan: done => done(),
  onDidUpdateState: listens,
  onDiscoverPeripheral: listens,
  onDisconnectPeripheral: listens,
  onDidUpdateValueForCharacteristic: listens,
});
