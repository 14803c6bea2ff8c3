const { getDefaultConfig } = require('expo/metro-config');

const { missingSettings } = require('./scripts/missingSettings.cjs');

const missing = missingSettings(process.env);
if (missing.length) throw new Error(`A build for a real back end also needs ${missing.join(', ')}. See .env.example.`);

require('./chart-page/make').makeChartPage();

const config = getDefaultConfig(__dirname);
config.resolver.assetExts.push('wasm'); // expo-sqlite in browsers
module.exports = config;
