/** What browsers, Node and the type check accept, and a phone does not: its engine is Hermes, and it has no page. */
import { existsSync } from 'node:fs';

/** Methods that are missing, and what to write instead. */
const methods = new Map([
  ['toSorted', 'sort a copy: [...list].sort()'],
  ['fromAsync', 'collect in a for await loop'],
  ...['toBase64', 'fromBase64', 'setFromBase64'].map(name => [name, 'see platform/base64.ts']),
  ...['toHex', 'fromHex', 'setFromHex'].map(name => [name, 'go byte by byte, with toString(16) or parseInt']),
]);
const globals = new Map([
  ['crypto', 'see shell/backEnd/crypto.ts'],
  ...['document', 'localStorage', 'sessionStorage', 'location', 'Buffer'].map(name => [
    name,
    'it belongs in the browser form of a pair in src/platform/',
  ]),
]);
const ofIntl = new Set(['Collator', 'NumberFormat', 'DateTimeFormat', 'getCanonicalLocales']);

/** `x.ts` beside an `x.native.ts` never runs on a phone. */
const isBrowserForm = file => ['ts', 'tsx'].some(end => existsSync(file.replace(/\.tsx?$/, `.native.${end}`)));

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
    if (isBrowserForm(context.filename)) return {};
    const refuse = (node, what, instead) => context.report({ node, message: `Phones lack ${what}: ${instead}.` });
    const checkDate = node => {
      if (hasSlash(node.arguments[0])) refuse(node, 'dates written with "/"', 'hand Date the numbers');
    };
    return {
      MemberExpression({ object, property, computed }) {
        const name = computed ? property.value : property.name;
        if (methods.has(name)) refuse(property, name, methods.get(name));
        if (object.name === 'Intl' && !ofIntl.has(name))
          refuse(property, `Intl.${name}`, `there are only ${[...ofIntl].join(', ')}`);
        if (['globalThis', 'window'].includes(object.name) && globals.has(name))
          refuse(property, name, globals.get(name));
      },
      NewExpression: node => node.callee.name === 'Date' && checkDate(node),
      CallExpression: node =>
        node.callee.object?.name === 'Date' && node.callee.property.name === 'parse' && checkDate(node),
      Property({ key, value }) {
        if (key.name === 'outlineStyle' && value.value === 'none')
          refuse(value, "outlineStyle: 'none'", "write outlineStyle: 'solid' with outlineWidth: 0");
      },
      'Program:exit'() {
        const scope = context.sourceCode.scopeManager.globalScope;
        for (const { identifier } of [...scope.through, ...scope.variables.flatMap(({ references }) => references)])
          if (globals.has(identifier.name)) refuse(identifier, identifier.name, globals.get(identifier.name));
      },
    };
  },
};
