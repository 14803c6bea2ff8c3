const { createHash } = require('node:crypto');

const { getDefaultConfig } = require('expo/metro-config');

const { missingSettings, variables } = require('./scripts/missingSettings.cjs');

const missing = missingSettings(process.env);
if (missing.length) throw new Error(`A build for a real back end also needs ${missing.join(', ')}. See .env.example.`);

require('./chart-page/make').makeChartPage();

const config = getDefaultConfig(__dirname);
config.resolver.assetExts.push('wasm'); // expo-sqlite in browsers

// The values are written into the code, and Metro would take that code from its cache of a build with other values.
const given = variables.filter(name => process.env[name]).map(name => `${name}=${process.env[name]}`);
if (given.length) config.cacheVersion += createHash('sha256').update(given.join('\n')).digest('hex');

module.exports = config;
