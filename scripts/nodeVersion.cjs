// Says so when Node.js is too old, before the commands' own code is read, which an old one can't: hence the old words.
var requiredRange = require('../package.json').engines.node;

var current = process.versions.node.split('.').map(Number);
var isSupported = false;
/** "20.19" for "^20.19.0", "22.12 or later" for ">=22.12.0". */
var supportedVersions = requiredRange.split(' || ').map(function (range) {
  var parts = /(\^|>=)(\d+)\.(\d+)/.exec(range);
  var major = Number(parts[2]);
  var onlyMajor = parts[1] === '^';
  if (current[0] === major ? current[1] >= Number(parts[3]) : !onlyMajor && current[0] > major) isSupported = true;
  return major + '.' + parts[3] + (onlyMajor ? '' : ' or later');
});
if (!isSupported) {
  console.error(
    'This needs Node.js ' + supportedVersions.join(', or ') + ', and here is ' + process.versions.node + '.',
  );
  process.exit(1);
}
