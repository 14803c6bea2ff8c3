/** Which settings a build for a real back end lacks: each would silently keep the sandbox's value. */
const { readFileSync } = require('node:fs');
const { join } = require('node:path');

const source = join(__dirname, '../src/shell/settings.ts');
const variables = [...new Set(readFileSync(source, 'utf8').match(/EXPO_PUBLIC_[A-Z_\d]+/g))];

/** These have no stand-in value: the first may be unset, the second follows from the back end. */
const optional = new Set(['EXPO_PUBLIC_TENANT_ID', 'EXPO_PUBLIC_WECHAT_LINK']);
/** Variables that hold a JSON record, and the setting whose members it must all name. */
const settingsByVariable = {
  EXPO_PUBLIC_AD_IDS: 'ads',
  EXPO_PUBLIC_PRODUCT_IDS: 'products',
  EXPO_PUBLIC_SPEAKER_TOKEN: 'speakerToken',
};

const isSandbox = backEnd => /^https?:\/\/(127\.0\.0\.1|localhost)(:\d+)?$/.test(backEnd);

function missingSettings(env) {
  if (!variables.some(name => env[name]) || isSandbox(env.EXPO_PUBLIC_BACK_END)) return [];
  const { settings } = require('tsx/cjs/api').require(source, __filename);
  return variables.flatMap(name => {
    if (!env[name]) return optional.has(name) ? [] : [name];
    if (!settingsByVariable[name]) return [];
    const values = JSON.parse(env[name]);
    return Object.keys(settings[settingsByVariable[name]]).flatMap(member =>
      (values[member] ?? '') !== '' ? [] : [`${name}.${member}`],
    );
  });
}

module.exports = { missingSettings, variables };
