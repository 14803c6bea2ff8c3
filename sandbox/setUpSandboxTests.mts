/** A whole sandbox for tests that go through several of its pieces: its controls, its back end and one tab on its phone. */
import { createCipheriv } from 'node:crypto';

import { afterEach, beforeEach } from 'vitest';

import type { PhoneCalls } from '../src/platform/phoneWire.ts';
import { settings } from '../src/shell/settings.ts';
import { MAIN } from './cloud/seed.mts';
import { openTab } from './phone/testTab.mts';
import { startSandbox } from './server.mts';
import type { SandboxDevice } from './types.mts';

interface Answer {
  success: boolean;
  result: unknown;
  msg: string;
}

/** Called once in a file or group: each test begins with a fresh desk. */
export function setUpSandboxTests() {
  let stop: () => Promise<void>;

  async function post(path: string, params?: string, token = '') {
    const cipher = createCipheriv('des-ede3-ecb', settings.requestKey, null);
    const body = new FormData();
    body.set('params', cipher.update(params ?? '', 'utf8', 'base64') + cipher.final('base64'));
    const request = { method: 'POST', headers: { xAuthToken: token }, body: params ? body : undefined };
    return (await (await fetch(`${sandbox.url}/api/${path}`, request)).json()) as Answer;
  }

  const sandbox = {
    url: '',
    phoneTab: undefined as unknown as Awaited<ReturnType<typeof openTab>>,
    async control(path: string, body: object) {
      const answer = await fetch(`${sandbox.url}/sandbox/${path}`, { method: 'POST', body: JSON.stringify(body) });
      if (!answer.ok) throw new Error(await answer.text());
    },
    fetchState: async (path: string): Promise<unknown> => (await fetch(`${sandbox.url}/sandbox/${path}`)).json(),
    devices: () => sandbox.fetchState('devices') as Promise<SandboxDevice[]>,
    /** A call of the back end, signed in. */
    async callBackEnd(path: string, { phone = MAIN.phone, params }: { phone?: string; params?: string } = {}) {
      const [code, account] = phone.split('-');
      const password = account === settings.visitorAccount ? settings.visitorPassword : MAIN.password;
      const login = `{dianHuaQuHao:"${code}",phone:"${account}",password:"${password}",locale:"zh_CN"}`;
      const { appLoginToken } = (await post('user/login', login)).result as { appLoginToken: string };
      return post(path, params, appLoginToken);
    },
    /** Plain HTTP from the phone. */
    async sendHttpRequest(url: string, options: Partial<PhoneCalls['http.request'][0]> = {}) {
      const { status, body } = await sandbox.phoneTab.call('http.request', { method: 'GET', url, ...options });
      return { status, body: Buffer.from(body, 'base64') };
    },
  };
  beforeEach(async () => {
    ({ url: sandbox.url, stop } = await startSandbox({ port: 0, webRoot: '.' }));
    sandbox.phoneTab = await openTab(`${sandbox.url.replace('http', 'ws')}/phone`);
  });
  afterEach(() => stop());
  return sandbox;
}
