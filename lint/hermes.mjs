/** What browsers, Node and the type check accept, and a phone does not: its engine is Hermes, and it has no page. */
import { existsSync } from 'node:fs';

/** Methods that are missing, and what to write instead. */
const missingMethods = new Map([
  ['toSorted', 'sort a copy: [...list].sort()'],
  ['fromAsync', 'collect in a for await loop'],
  ...['toBase64', 'fromBase64', 'setFromBase64'].map(name => [name, 'see platform/base64.ts']),
  ...['toHex', 'fromHex', 'setFromHex'].map(name => [name, 'go byte by byte, with toString(16) or parseInt']),
]);
const missingGlobals = new Map([
  ['crypto', 'see shell/backEnd/CryptoHelper.ts'],
  ...['document', 'localStorage', 'sessionStorage', 'location', 'Buffer'].map(name => [
    name,
    'it belongs in the browser form of a pair in src/platform/',
  ]),
]);
const supportedIntlMembers = new Set(['Collator', 'NumberFormat', 'DateTimeFormat', 'getCanonicalLocales']);

/** `x.ts` beside an `x.native.ts` never runs on a phone. */
const hasNativeForm = file =>
  ['ts', 'tsx'].some(extension => existsSync(file.replace(/\.tsx?$/, `.native.${extension}`)));

/** A text with a "/" in it, or one whose separators are replaced by "/". */
const hasSlash = node =>
  (node?.type === 'Literal' && typeof node.value === 'string' && node.value.includes('/')) ||
  (node?.type === 'TemplateLiteral' && node.quasis.some(({ value }) => value.raw.includes('/'))) ||
  (node?.type === 'BinaryExpression' && node.operator === '+' && [node.left, node.right].some(hasSlash)) ||
  (node?.type === 'CallExpression' &&
    ['replace', 'replaceAll', 'join'].includes(node.callee.property?.name) &&
    hasSlash(node.arguments.at(-1)));

export const hermes = {
  create(context) {
    if (hasNativeForm(context.filename)) return {};
    const reportMissing = (node, feature, advice) =>
      context.report({ node, message: `Phones lack ${feature}: ${advice}.` });
    const checkDate = node => {
      if (hasSlash(node.arguments[0])) reportMissing(node, 'dates written with "/"', 'hand Date the numbers');
    };
    return {
      MemberExpression({ object, property, computed }) {
        const name = computed ? property.value : property.name;
        if (missingMethods.has(name)) reportMissing(property, name, missingMethods.get(name));
        if (object.name === 'Intl' && !supportedIntlMembers.has(name))
          reportMissing(property, `Intl.${name}`, `there are only ${[...supportedIntlMembers].join(', ')}`);
        if (['globalThis', 'window'].includes(object.name) && missingGlobals.has(name))
          reportMissing(property, name, missingGlobals.get(name));
      },
      NewExpression: node => node.callee.name === 'Date' && checkDate(node),
      CallExpression: node =>
        node.callee.object?.name === 'Date' && node.callee.property.name === 'parse' && checkDate(node),
      Property({ key, value }) {
        if (key.name === 'outlineStyle' && value.value === 'none')
          reportMissing(value, "outlineStyle: 'none'", "write outlineStyle: 'solid' with outlineWidth: 0");
      },
      'Program:exit'() {
        const scope = context.sourceCode.scopeManager.globalScope;
        for (const { identifier } of [...scope.through, ...scope.variables.flatMap(({ references }) => references)])
          if (missingGlobals.has(identifier.name))
            reportMissing(identifier, identifier.name, missingGlobals.get(identifier.name));
      },
    };
  },
};
