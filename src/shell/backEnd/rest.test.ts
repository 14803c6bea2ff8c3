import { createCipheriv } from 'node:crypto';

import { expect, test } from 'vitest';

import { mockBackEnd } from '../../testing/mocks';
import { CryptoHelper } from './CryptoHelper';
import { globals } from '../globals';
import { settings } from '../settings';
import { type Endpoint, formatParameters, request, isSignInExpired } from './rest';

test('formats parameters as the back end expects them', () => {
  expect(formatParameters([])).toBe('{}');
  expect(
    formatParameters([
      ['name', 'a"b\\c\n温'],
      ['sort', 2],
      ['ids', ['x', 'y']],
      ['none', null],
    ]),
  ).toBe('{name:"a\\"b\\\\c\\n温",sort:2,ids:["x","y"],none:null}');
});

test('sends the URL, the token and the encrypted form of each kind of endpoint', async () => {
  const { requests } = mockBackEnd({ '/api/a': { result: 1 }, '/api/b': {}, '/api/c': {} });
  globals.headerToken = 'token';
  globals.tenantId = '10000000000000000007';
  const values = { lang: 'zh_CN', name: '温 &=+#', id: 'x' };
  expect(
    await request({ path: '/api/a', query: ['name', 'absent'], params: ['id'], sendsTenantId: true }, values),
  ).toMatchObject({
    success: true,
    result: 1,
  });
  await request({ path: '/api/b', field: 'param', text: "{appid:'1001'}", sendsToken: false }, values);
  await request({ path: '/api/c', text: '{}', isUnencrypted: true }, values);
  await request({ path: '/api/c', query: ['lang'] }, values);
  globals.headerToken = '';
  globals.tenantId = undefined;
  expect(requests).toEqual([
    {
      path: '/api/a',
      query: { name: values.name },
      token: 'token',
      field: 'params',
      text: '{id:"x",tenantId:10000000000000000007}',
    },
    { path: '/api/b', query: {}, token: undefined, field: 'param', text: "{appid:'1001'}" },
    { path: '/api/c', query: {}, token: 'token', field: 'params', text: '{}' },
    { path: '/api/c', query: { lang: 'zh_CN' }, token: 'token', field: undefined, text: undefined },
  ]);
  await expect(request({ path: '/api/silent' })).rejects.toThrow('no answer');
});

test('always returns messages as lists of texts', async () => {
  mockBackEnd({ '/api/a': { errorMsg: [{ code: 1 }, 'Refused', null], successMsg: 'Done' }, '/api/b': null });
  expect(await request({ path: '/api/a' })).toMatchObject({ errorMsg: ['Refused'], successMsg: ['Done'] });
  expect(await request({ path: '/api/b' })).toEqual({});
});

test.each<[Endpoint['signInExpiryField'], string, string, boolean]>([
  [undefined, 'Please login again', '', true],
  [undefined, 'please login again', '', false],
  [undefined, '', '请重新登录', false],
  ['msg', '', '请重新登录', true],
  ['msg', '请重新登录', '', false],
  ['msgChinese', '', 'Please login again', false],
  ['msgChinese', '', '请重新登录', true],
  ['either', '请重新登录', '', true],
  ['none', '请重新登录', '请重新登录', false],
])(
  'with `signInExpiryField` %s, errorMsg "%s" and msg "%s" mean that the login has expired: %s',
  (rule, error, msg, isExpired) => {
    expect(
      isSignInExpired({ path: '/api/x', signInExpiryField: rule }, { success: false, errorMsg: [error], msg }),
    ).toBe(isExpired);
    expect(
      isSignInExpired({ path: '/api/x', signInExpiryField: rule }, { success: true, errorMsg: [error], msg }),
    ).toBe(false);
  },
);

test('encrypts like the back end, and throws for an invalid encrypted text', () => {
  expect(CryptoHelper.encrypt('{}')).toMatch(/^.{11}=$/);
  expect(CryptoHelper.encrypt('12345678')).toMatch(/^.{22}==$/);
  for (const text of ['', '{}', '{name:"温度 \u{1F321}"}']) {
    expect(CryptoHelper.decrypt(CryptoHelper.encrypt(text))).toBe(text);
    expect(CryptoHelper.aesDecrypt(CryptoHelper.aesEncryptBase64(text))).toBe(text);
  }
  for (const text of ['', '0123456789abcdef', '温度 0123456789']) {
    const cipher = createCipheriv('aes-128-cbc', settings.aesKey, settings.aesVector).setAutoPadding(false);
    const padded = Buffer.alloc(Math.ceil(Buffer.byteLength(text) / 16) * 16);
    padded.write(text);
    const bytes = cipher.update(padded);
    expect(CryptoHelper.aesEncrypt(text)).toBe(bytes.toString('hex').toUpperCase());
    expect(CryptoHelper.aesEncryptBase64(text)).toBe(bytes.toString('base64'));
  }
  for (const invalidText of ['no base64!', 'AAAA']) {
    expect(() => CryptoHelper.decrypt(invalidText)).toThrow();
    expect(() => CryptoHelper.aesDecrypt(invalidText)).toThrow();
  }
});
