import { expect, test } from 'vitest';

import { parseRelaxedJson } from './parseRelaxedJson';

test.each([
  ['{"a":[1,-2.5e3,true,null]}', { a: [1, -2500, true, null] }],
  [`{isOnLine:true,version:'1.0.2'}`, { isOnLine: true, version: '1.0.2' }],
  [" { a : [ 1 , 2 , ] , 'b c' : {} , }\n", { a: [1, 2], 'b c': {} }],
  [`{t:'it\\'s \\u6e29 "x"\\n',}`, { t: 'it\'s 温 "x"\n' }],
  ['{温度:1,$_2:2}', { 温度: 1, $_2: 2 }],
  [`'text'`, 'text'],
])('parses %s', (text, value) => expect(parseRelaxedJson(text)).toEqual(value));

test.each([
  '',
  ' ',
  '{"switch":open}',
  '{a:1}x',
  '{a:1 b:2}',
  '{a:1,,}',
  '[,]',
  '{,}',
  '{a:1+1}',
  '{a:alert(1)}',
  "{a:'open}",
  '{1a:1}',
  '{a:"\\u00g0"}',
  'undefined',
  '[a:'.repeat(1e5),
  `{x:${'['.repeat(1e5)}`,
])('throws an error for %.20s', text => expect(() => parseRelaxedJson(text)).toThrow(SyntaxError));

test('a key named __proto__ does not change the prototype', () => {
  const read = parseRelaxedJson(`{__proto__:{isOnLine:true},'a':1}`) as object;
  expect(Object.keys(read)).toEqual(['__proto__', 'a']);
  expect('isOnLine' in read).toBe(false);
});
