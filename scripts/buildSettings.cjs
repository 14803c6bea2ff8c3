/** Checks the settings of a build. If one for a real back end is missing, the app would use the sandbox's value. */
const { readFileSync } = require('node:fs');
const { join } = require('node:path');

const source = join(__dirname, '../src/shell/settings.ts');
const variables = [...new Set(readFileSync(source, 'utf8').match(/EXPO_PUBLIC_[A-Z_\d]+/g))];
/** The only setting of a build for the sandbox. */
const sandboxVariable = 'EXPO_PUBLIC_SANDBOX';
const backEndVariables = variables.filter(name => name !== sandboxVariable);

/** The app also works without these settings. `.env.example` says how. */
const optional = new Set(['EXPO_PUBLIC_APPLE_STORE_PAGE', 'EXPO_PUBLIC_TENANT_ID', 'EXPO_PUBLIC_WECHAT_LINK']);
/** These variables hold a JSON object. It must have every member of the named setting. */
const settingsByVariable = {
  EXPO_PUBLIC_AD_IDS: 'ads',
  EXPO_PUBLIC_PRODUCT_IDS: 'products',
  EXPO_PUBLIC_SPEAKER_TOKEN: 'speakerToken',
};

/** The app sends sign-in tokens or secrets to these addresses. */
const addressesOfSecrets = ['EXPO_PUBLIC_BACK_END', 'EXPO_PUBLIC_BROKER', 'EXPO_PUBLIC_WECHAT_API'];

/** An address of this machine or in a local network. Only the connection to the sandbox may be unencrypted. */
const sandboxAddress = /^http:\/\/(127|10|192\.168|172\.(1[6-9]|2\d|3[01]))\.[\d.]+(:\d+)?$/;
const isSandboxBuild = env => !backEndVariables.some(name => env[name]);

/** Returns why the app can't be built for the sandbox with these settings, or `undefined`. */
function findSandboxProblem(env, isRelease = false) {
  if (isRelease && isSandboxBuild(env)) return 'A release needs the settings of a real back end. See .env.example.';
  const address = env[sandboxVariable];
  if (!address) return undefined;
  if (!sandboxAddress.test(address)) return `${sandboxVariable} must be an address such as http://192.168.1.5:8080.`;
  if (!isSandboxBuild(env)) return `${sandboxVariable} and the settings of a real back end exclude each other.`;
  return undefined;
}

/**
 * Returns the variables that a build for a real back end needs, but that are empty. If a JSON object has empty members,
 * returns these, such as "EXPO_PUBLIC_AD_IDS.FEED_ID".
 */
function findMissingSettings(env) {
  if (isSandboxBuild(env)) return [];
  const { settings } = require('tsx/cjs/api').require(source, __filename);
  return backEndVariables.flatMap(name => {
    if (!env[name]) return optional.has(name) ? [] : [name];
    if (!settingsByVariable[name]) return [];
    const values = JSON.parse(env[name]);
    const members = Object.keys(settings[settingsByVariable[name]]);
    return members.filter(member => (values[member] ?? '') === '').map(member => `${name}.${member}`);
  });
}

/** The variables whose address is unencrypted. */
const findUnencryptedSettings = env =>
  addressesOfSecrets.filter(name => env[name] && !/^(https|wss):\/\//i.test(env[name]));

module.exports = { findMissingSettings, findSandboxProblem, findUnencryptedSettings, variables };
