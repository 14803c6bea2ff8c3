/**
 * For tests with a complete sandbox. Each test connects to the simulated phone, like a browser tab that shows the app.
 */
import { createCipheriv } from 'node:crypto';

import { afterEach, beforeEach } from 'vitest';

import type { PhoneCalls } from '../src/platform/phoneProtocol.ts';
import { settings } from '../src/shell/settings.ts';
import { MAIN_ACCOUNT } from './cloud/seed.mts';
import { connectToPhone } from './phone/connectToPhone.mts';
import { startSandbox } from './server.mts';
import type { SandboxDevice } from './types.mts';

interface BackEndResponse {
  success: boolean;
  result: unknown;
  msg: string;
}

/** Call this once in a test file or `describe` block. Each test then gets a new sandbox. */
export function setUpSandboxTests() {
  let stop: () => Promise<void>;

  async function postToBackEnd(path: string, params?: string, token = '') {
    const cipher = createCipheriv('des-ede3-ecb', settings.requestKey, null);
    const body = new FormData();
    body.set('params', cipher.update(params ?? '', 'utf8', 'base64') + cipher.final('base64'));
    const request = { method: 'POST', headers: { xAuthToken: token }, body: params ? body : undefined };
    const response = await fetch(`${sandbox.url}/api/${path}`, request);
    return (await response.json()) as BackEndResponse;
  }

  const sandbox = {
    url: '',
    phoneTab: undefined as unknown as Awaited<ReturnType<typeof connectToPhone>>,
    /** Calls a control endpoint that changes the sandbox. */
    async postControl(path: string, body: object) {
      const response = await fetch(`${sandbox.url}/sandbox/${path}`, { method: 'POST', body: JSON.stringify(body) });
      if (!response.ok) throw new Error(await response.text());
    },
    /** Calls a control endpoint that returns the state of a part of the sandbox. */
    async fetchState(path: string): Promise<unknown> {
      const response = await fetch(`${sandbox.url}/sandbox/${path}`);
      return response.json();
    },
    fetchDevices: () => sandbox.fetchState('devices') as Promise<SandboxDevice[]>,
    /** Signs in and calls an endpoint of the back end. */
    async callBackEnd(path: string, { phone = MAIN_ACCOUNT.phone, params }: { phone?: string; params?: string } = {}) {
      const [code, account] = phone.split('-');
      const password = account === settings.visitorAccount ? settings.visitorPassword : MAIN_ACCOUNT.password;
      const login = `{dianHuaQuHao:"${code}",phone:"${account}",password:"${password}",locale:"zh_CN"}`;
      const { appLoginToken } = (await postToBackEnd('user/login', login)).result as { appLoginToken: string };
      return postToBackEnd(path, params, appLoginToken);
    },
    /** Sends a plain HTTP request from the simulated phone. */
    async sendHttpRequest(url: string, options: Partial<PhoneCalls['http.request'][0]> = {}) {
      const { status, body } = await sandbox.phoneTab.call('http.request', { method: 'GET', url, ...options });
      return { status, body: Buffer.from(body, 'base64') };
    },
  };
  beforeEach(async () => {
    ({ url: sandbox.url, stop } = await startSandbox({ port: 0, webRoot: '.' }));
    sandbox.phoneTab = await connectToPhone(`${sandbox.url.replace('http', 'ws')}/phone`);
  });
  afterEach(() => stop());
  return sandbox;
}
