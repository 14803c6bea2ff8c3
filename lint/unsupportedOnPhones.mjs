/**
 * Forbids features that browsers and Node have, but phones don't: the app's JavaScript engine there is Hermes, and
 * there is no web page. The type check doesn't notice them.
 */
import { existsSync } from 'node:fs';

/** The missing methods, each with advice for the message. */
const missingMethods = new Map([
  ['toSorted', 'use [...list].sort()'],
  ['fromAsync', 'use a for await loop'],
  ...['toBase64', 'fromBase64', 'setFromBase64'].map(name => [name, 'use src/platform/base64.ts']),
  ...['toHex', 'fromHex', 'setFromHex'].map(name => [name, 'convert each byte with toString(16) or parseInt']),
]);
const missingGlobals = new Map([
  ['crypto', 'use src/shell/backEnd/CryptoHelper.ts'],
  ...['document', 'localStorage', 'sessionStorage', 'location', 'Buffer'].map(name => [
    name,
    'use it only in the browser version of a file in src/platform/',
  ]),
]);
const supportedIntlMembers = new Set(['Collator', 'NumberFormat', 'DateTimeFormat', 'getCanonicalLocales']);

/**
 * Whether the file has a version for phones, as `x.ts` has in `x.native.ts`. Then the file itself runs only in
 * browsers.
 */
const hasNativeVersion = file =>
  ['ts', 'tsx'].some(extension => existsSync(file.replace(/\.tsx?$/, `.native.${extension}`)));

/** Whether the expression is a text that contains "/", or a call that inserts "/" into a text. */
const hasSlash = node =>
  (node?.type === 'Literal' && typeof node.value === 'string' && node.value.includes('/')) ||
  (node?.type === 'TemplateLiteral' && node.quasis.some(({ value }) => value.raw.includes('/'))) ||
  (node?.type === 'BinaryExpression' && node.operator === '+' && [node.left, node.right].some(hasSlash)) ||
  (node?.type === 'CallExpression' &&
    ['replace', 'replaceAll', 'join'].includes(node.callee.property?.name) &&
    hasSlash(node.arguments.at(-1)));

export const unsupportedOnPhones = {
  create(context) {
    if (hasNativeVersion(context.filename)) return {};
    const reportUnsupported = (node, feature, advice) =>
      context.report({ node, message: `Phones don't support ${feature}: ${advice}.` });
    const checkDate = node => {
      if (hasSlash(node.arguments[0])) reportUnsupported(node, 'dates written with "/"', 'pass numbers to Date');
    };
    return {
      MemberExpression({ object, property, computed }) {
        const name = computed ? property.value : property.name;
        if (missingMethods.has(name)) reportUnsupported(property, name, missingMethods.get(name));
        if (object.name === 'Intl' && !supportedIntlMembers.has(name))
          reportUnsupported(property, `Intl.${name}`, `they have only ${[...supportedIntlMembers].join(', ')}`);
        if (['globalThis', 'window'].includes(object.name) && missingGlobals.has(name))
          reportUnsupported(property, name, missingGlobals.get(name));
      },
      NewExpression(node) {
        if (node.callee.name === 'Date') checkDate(node);
      },
      CallExpression(node) {
        if (node.callee.object?.name === 'Date' && node.callee.property.name === 'parse') checkDate(node);
      },
      Property({ key, value }) {
        if (key.name === 'outlineStyle' && value.value === 'none')
          reportUnsupported(value, "outlineStyle: 'none'", "use outlineStyle: 'solid' with outlineWidth: 0");
      },
      'Program:exit'() {
        const { through: undeclared, variables } = context.sourceCode.scopeManager.globalScope;
        const globalReferences = [...undeclared, ...variables.flatMap(({ references }) => references)];
        for (const { identifier } of globalReferences)
          if (missingGlobals.has(identifier.name))
            reportUnsupported(identifier, identifier.name, missingGlobals.get(identifier.name));
      },
    };
  },
};
