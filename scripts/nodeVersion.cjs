// Says so when Node.js is too old, before the commands' own code is read, which an old one can't: hence the old words.
var wanted = require('../package.json').engines.node;

var now = process.versions.node.split('.').map(Number);
var fits = false;
/** "20.19" for "^20.19.0", "22.12 or later" for ">=22.12.0". */
var named = wanted.split(' || ').map(function (range) {
  var parts = /(\^|>=)(\d+)\.(\d+)/.exec(range);
  var major = Number(parts[2]);
  var onlyMajor = parts[1] === '^';
  if (now[0] === major ? now[1] >= Number(parts[3]) : !onlyMajor && now[0] > major) fits = true;
  return major + '.' + parts[3] + (onlyMajor ? '' : ' or later');
});
if (!fits) {
  console.error('This needs Node.js ' + named.join(', or ') + ', and here is ' + process.versions.node + '.');
  process.exit(1);
}
