/** Checks the settings of a build for a real back end. If one is missing, the app would use the sandbox's value. */
const { readFileSync } = require('node:fs');
const { join } = require('node:path');

const source = join(__dirname, '../src/shell/settings.ts');
const variables = [...new Set(readFileSync(source, 'utf8').match(/EXPO_PUBLIC_[A-Z_\d]+/g))];

/** The app also works without these. `.env.example` says how. */
const optional = new Set(['EXPO_PUBLIC_APPLE_STORE_PAGE', 'EXPO_PUBLIC_TENANT_ID', 'EXPO_PUBLIC_WECHAT_LINK']);
/** These variables hold a JSON object. It must have every member of the named setting. */
const settingsByVariable = {
  EXPO_PUBLIC_AD_IDS: 'ads',
  EXPO_PUBLIC_PRODUCT_IDS: 'products',
  EXPO_PUBLIC_SPEAKER_TOKEN: 'speakerToken',
};

/** The app sends sign-in tokens or secrets to these addresses. */
const addressesOfSecrets = ['EXPO_PUBLIC_BACK_END', 'EXPO_PUBLIC_BROKER', 'EXPO_PUBLIC_WECHAT_API'];

const isSandboxAddress = address => /^(https?|wss?):\/\/(127\.0\.0\.1|localhost)(:\d+)?(\/|$)/.test(address);
const isSandboxBuild = env => !variables.some(name => env[name]) || isSandboxAddress(env.EXPO_PUBLIC_BACK_END);

function findMissingSettings(env) {
  if (isSandboxBuild(env)) return [];
  const { settings } = require('tsx/cjs/api').require(source, __filename);
  return variables.flatMap(name => {
    if (!env[name]) return optional.has(name) ? [] : [name];
    if (!settingsByVariable[name]) return [];
    const values = JSON.parse(env[name]);
    const members = Object.keys(settings[settingsByVariable[name]]);
    return members.filter(member => (values[member] ?? '') === '').map(member => `${name}.${member}`);
  });
}

/** The variables whose address is neither encrypted nor the sandbox's. */
function findUnencryptedSettings(env) {
  if (isSandboxBuild(env)) return [];
  return addressesOfSecrets.filter(
    name => env[name] && !/^(https|wss):\/\//i.test(env[name]) && !isSandboxAddress(env[name]),
  );
}

module.exports = { findMissingSettings, findUnencryptedSettings, variables };
