const { getDefaultConfig } = require('expo/metro-config');

const { findMissingSettings, findSandboxProblem, findUnencryptedSettings } = require('./scripts/buildSettings.cjs');

/** Gradle and Xcode build the JavaScript of releases with this command. */
const isRelease = process.argv.includes('export:embed');
const sandboxProblem = findSandboxProblem(process.env, isRelease);
if (sandboxProblem) throw new Error(sandboxProblem);
const missing = findMissingSettings(process.env);
if (missing.length) throw new Error(`A build for a real back end also needs ${missing.join(', ')}. See .env.example.`);
const unencrypted = findUnencryptedSettings(process.env);
if (unencrypted.length)
  throw new Error(`${unencrypted.join(', ')} must start with https:// or wss://: the app sends secrets there.`);

require('./chart-page/make').makeChartPage();

const config = getDefaultConfig(__dirname);
config.resolver.assetExts.push('wasm'); // expo-sqlite needs it in browsers
module.exports = config;
