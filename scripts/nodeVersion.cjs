// Prints a clear message if Node.js is too old. Runs before the other scripts, which an old version can't read. For the
// same reason, this file uses only old syntax.
var requiredRange = require('../package.json').engines.node;

var current = process.versions.node.split('.').map(Number);
var isSupported = false;
/** For example "20.19" for "^20.19.0", and "22.12 or later" for ">=22.12.0". */
var supportedVersions = requiredRange.split(' || ').map(function (range) {
  var parts = /(\^|>=)(\d+)\.(\d+)/.exec(range);
  // "^" allows only this major version, and ">=" all later ones too.
  var onlyMajor = parts[1] === '^';
  var major = Number(parts[2]);
  var minor = Number(parts[3]);
  var isInRange = current[0] === major ? current[1] >= minor : current[0] > major && !onlyMajor;
  if (isInRange) isSupported = true;
  return major + '.' + minor + (onlyMajor ? '' : ' or later');
});
if (!isSupported) {
  console.error(
    'This project needs Node.js ' + supportedVersions.join(', or ') + '. You have ' + process.versions.node + '.',
  );
  process.exit(1);
}
