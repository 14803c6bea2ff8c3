// @vitest-environment node
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, onTestFinished, test, vi } from 'vitest';

import createAppConfig from '../app.config.js';
import { settings } from '../src/shell/settings.ts';
import { findMissingSettings, findSandboxProblem, findUnencryptedSettings, variables } from './buildSettings.cjs';

const completeEnv = {
  ...Object.fromEntries(variables.map(name => [name, '{}'])),
  EXPO_PUBLIC_SANDBOX: '',
  EXPO_PUBLIC_BACK_END: 'https://cloud.example',
  EXPO_PUBLIC_BROKER: 'wss://cloud.example/mqtt',
  EXPO_PUBLIC_WECHAT_API: 'https://wechat.example',
  EXPO_PUBLIC_TENANT_ID: '',
  EXPO_PUBLIC_AD_IDS: JSON.stringify(settings.ads),
  EXPO_PUBLIC_PRODUCT_IDS: JSON.stringify(settings.products),
  EXPO_PUBLIC_SPEAKER_TOKEN: JSON.stringify(settings.speakerToken),
};

test('a build for the sandbox needs no settings, a build for a real back end needs all of them', () => {
  for (const env of [{}, { EXPO_PUBLIC_SANDBOX: 'http://192.168.1.5:8080' }, completeEnv])
    expect([findSandboxProblem(env), findMissingSettings(env)]).toEqual([undefined, []]);
  expect(findMissingSettings({ ...completeEnv, EXPO_PUBLIC_BACK_END: '' })).toEqual(['EXPO_PUBLIC_BACK_END']);

  const missingValues = {
    EXPO_PUBLIC_BROKER: undefined,
    EXPO_PUBLIC_REQUEST_KEY: '',
    EXPO_PUBLIC_AD_IDS: JSON.stringify({ ...settings.ads, FEED_ID: undefined }),
  };
  const bundler = spawnSync(process.execPath, ['metro.config.js'], {
    env: { ...process.env, ...completeEnv, ...missingValues },
  });
  expect(bundler.status).toBe(1);
  expect(String(bundler.stderr)).toContain('EXPO_PUBLIC_BROKER, EXPO_PUBLIC_REQUEST_KEY, EXPO_PUBLIC_AD_IDS.FEED_ID.');
});

test('a release is never built for the sandbox', () => {
  for (const address of ['', 'http://192.168.1.5:8080']) {
    const env = {
      ...process.env,
      ...Object.fromEntries(variables.map(name => [name, ''])),
      EXPO_PUBLIC_SANDBOX: address,
    };
    const bundler = spawnSync(process.execPath, ['metro.config.js', 'export:embed'], { env });
    expect(String(bundler.stderr)).toContain('A release needs the settings of a real back end.');
  }
  expect(findSandboxProblem(completeEnv, true)).toBeUndefined();
});

test('a build for a real back end refuses unencrypted addresses', () => {
  const mistypedEnv = {
    ...completeEnv,
    EXPO_PUBLIC_BACK_END: 'http://cloud.example',
    EXPO_PUBLIC_BROKER: 'ws://localhost.example/mqtt',
  };
  expect(findUnencryptedSettings(mistypedEnv)).toEqual(['EXPO_PUBLIC_BACK_END', 'EXPO_PUBLIC_BROKER']);
  expect(findUnencryptedSettings(completeEnv)).toEqual([]);
  // Nor may its address be passed as that of the sandbox.
  for (const env of [
    { EXPO_PUBLIC_SANDBOX: 'http://cloud.example' },
    { EXPO_PUBLIC_SANDBOX: 'http://10.cloud.example' },
    { EXPO_PUBLIC_SANDBOX: 'http://198.51.100.7' },
    { ...completeEnv, EXPO_PUBLIC_SANDBOX: 'http://192.168.1.5:8080' },
  ])
    expect(findSandboxProblem(env)).toContain('EXPO_PUBLIC_SANDBOX');

  const bundler = spawnSync(process.execPath, ['metro.config.js'], { env: { ...process.env, ...mistypedEnv } });
  expect(bundler.status).toBe(1);
  expect(String(bundler.stderr)).toContain(
    'EXPO_PUBLIC_BACK_END, EXPO_PUBLIC_BROKER must start with https:// or wss://',
  );
});

test('commands that run the sandbox ignore settings for phones from files and from the shell', () => {
  const folder = mkdtempSync(join(tmpdir(), 'phones-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, '.env.local'), 'EXPO_PUBLIC_BACK_END=https://cloud.example');
  const code = `
    import './scripts/prepare.mjs';
    import { loadProjectEnv } from '@expo/env';
    loadProjectEnv(${JSON.stringify(folder)}, { mode: 'production' });
    console.log(JSON.stringify([process.env.EXPO_PUBLIC_BACK_END, process.env.EXPO_PUBLIC_BROKER]));`;
  const { stdout } = spawnSync(process.execPath, ['--input-type=module', '-e', code], {
    env: { ...process.env, EXPO_PUBLIC_BROKER: 'wss://cloud.example/mqtt' },
  });
  expect(String(stdout)).toBe('["",""]\n');
});

test("the back end's address may end with a slash", async () => {
  vi.stubEnv('EXPO_PUBLIC_BACK_END', 'https://cloud.example/');
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.resetModules();
  expect((await import('../src/shell/settings.ts')).settings).toMatchObject({
    backEnd: 'https://cloud.example',
    wechat: { universalLink: 'https://cloud.example/appios/' },
  });
});

test('all addresses of a build for the sandbox follow the address of the sandbox', async () => {
  vi.stubEnv('EXPO_PUBLIC_SANDBOX', 'http://192.168.1.5:9000');
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.resetModules();
  const addresses = JSON.stringify((await import('../src/shell/settings.ts')).settings).match(/\w+:\/\/[^/"]+/g);
  expect(new Set(addresses)).toEqual(new Set(['http://192.168.1.5:9000', 'ws://192.168.1.5:9000']));
});

test.each([
  ['2.2.9', undefined, 200200900],
  ['2.2.23', undefined, 200202300],
  ['2.2.23', '200202301', 200202301],
  // A setting for an earlier version has no effect.
  ['2.10.0', '200202301', 201000000],
  ['10.0', '', 1000000000],
])('version %s with the setting %s has the build number %i in both stores', (version, number, expected) => {
  vi.stubEnv('APP_BUILD_NUMBER', number);
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(createAppConfig({ config: { version, ios: {} } })).toMatchObject({
    android: { versionCode: expected },
    ios: { buildNumber: String(expected) },
  });
});

test.each([
  ['2.2.23-beta', undefined],
  ['2.2.23', 'second'],
  ['2.2.23', '200202300.5'],
  ['2.2.23', '202612301507'],
])('version %s with the setting %s has no valid build number', (version, number) => {
  vi.stubEnv('APP_BUILD_NUMBER', number);
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(() => createAppConfig({ config: { version, ios: {} } })).toThrow('APP_BUILD_NUMBER');
});

test('.env.example lists every variable', () => {
  const listedVariables = readFileSync('.env.example', 'utf8').match(/^\w+(?==)/gm);
  expect(new Set(listedVariables)).toEqual(new Set(variables));
});
