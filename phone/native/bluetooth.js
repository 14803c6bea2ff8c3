/**
 * Mocks Bluetooth. It is on, and a scan finds nothing. Every connection succeeds. Each device has the characteristics
 * of a JSON speaker, but never sends anything.
 */
const { Platform } = require('react-native');

const { mockNativeModule } = require('../mockNativeModules');

const addListener = () => ({ remove() {} });
const disconnectListeners = new Set();
/** The connected devices whose services the phone knows. */
const discoveredIds = new Set();
const characteristics = [
  { service: 'a7f0', characteristic: 'a7f1', properties: { Write: 'Write' } },
  { service: 'a7f0', characteristic: 'a7f3', properties: { Notify: 'Notify' } },
];
/** Answers a request to a characteristic, which a phone only finds after `retrieveServices`. */
const answerIfFound = (id, service, done) =>
  discoveredIds.has(id) ? done() : done(`Could not find service with UUID ${service}`);

mockNativeModule('BleManager', {
  start: (_options, done) => done(),
  checkState: done => done('on'),
  scan: (_options, done) => done(),
  stopScan: done => done(),
  connect: (_id, _options, done) => done(),
  disconnect(peripheral, _force, done) {
    discoveredIds.delete(peripheral);
    done();
    for (const listener of disconnectListeners) listener({ peripheral });
  },
  requestMTU: (_id, mtu, done) => done(null, mtu),
  // An iPhone says 20 until it knows the services.
  getMaximumWriteValueLengthForWithoutResponse: (id, done) => done(null, discoveredIds.has(id) ? 182 : 20),
  retrieveServices(id, _services, done) {
    discoveredIds.add(id);
    done(null, { characteristics });
  },
  startNotification: (id, service, _characteristic, done) => answerIfFound(id, service, done),
  stopNotification: (id, service, _characteristic, done) => answerIfFound(id, service, done),
  write: (id, service, _characteristic, _bytes, _longest, done) => answerIfFound(id, service, done),
  onDidUpdateState: addListener,
  onDiscoverPeripheral: addListener,
  onDisconnectPeripheral(listener) {
    disconnectListeners.add(listener);
    return { remove: () => disconnectListeners.delete(listener) };
  },
  onDidUpdateValueForCharacteristic: addListener,
  // Only iPhones have this event.
  ...(Platform.OS === 'ios' && { onDidUpdateNotificationStateFor: addListener }),
});
