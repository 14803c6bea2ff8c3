/** A whole sandbox for tests that go through several of its pieces: its controls, its back end and one tab on its phone. */
import { createCipheriv } from 'node:crypto';

import { afterEach, beforeEach } from 'vitest';

import type { PhoneCalls } from '../src/platform/phoneWire.ts';
import { settings } from '../src/shell/settings.ts';
import { MAIN } from './cloud/seed.mts';
import { openTab } from './phone/testTab.mts';
import { startSandbox } from './server.mts';
import type { DeskDevice } from './types.mts';

/**
 * What the back end returns. `ask` passes it on without checking `success`, so that tests can also
 * examine refusals.
 */
interface Answer {
  success: boolean;
  result: unknown;
  msg: string;
}

/** Called once in a file or group: each test begins with a fresh desk. */
export function testSandbox() {
  let stop: () => Promise<void>;

  // Encrypts the parameters with the app's request key, as the back end expects them. Without
  // parameters, or with an empty text, the request has no body.
  async function post(path: string, params?: string, token = '') {
    const cipher = createCipheriv('des-ede3-ecb', settings.requestKey, null);
    const body = new FormData();
    body.set('params', cipher.update(params ?? '', 'utf8', 'base64') + cipher.final('base64'));
    const request = { method: 'POST', headers: { xAuthToken: token }, body: params ? body : undefined };
    return (await (await fetch(`${desk.url}/api/${path}`, request)).json()) as Answer;
  }

  // The same object serves all tests, while `url` and `tab` are replaced before each one. Read
  // them inside a test; copies made while the file loads would be outdated.
  const desk = {
    url: '',
    tab: undefined as unknown as Awaited<ReturnType<typeof openTab>>,
    async control(path: string, body: object) {
      // A refused control throws with the server's text, so a mistake in a test's setup doesn't go
      // unnoticed.
      const answer = await fetch(`${desk.url}/sandbox/${path}`, { method: 'POST', body: JSON.stringify(body) });
      if (!answer.ok) throw new Error(await answer.text());
    },
    look: async (path: string): Promise<unknown> => (await fetch(`${desk.url}/sandbox/${path}`)).json(),
    devices: () => desk.look('devices') as Promise<DeskDevice[]>,
    /** A call of the back end, signed in. */
    async ask(path: string, { phone = MAIN.phone, params }: { phone?: string; params?: string } = {}) {
      // "86-555" becomes the code "86" and the account "555". Every call signs in anew, and any
      // account but the visitor's uses the main account's password.
      const [code, account] = phone.split('-');
      const password = account === settings.visitorAccount ? settings.visitorPassword : MAIN.password;
      const login = `{dianHuaQuHao:"${code}",phone:"${account}",password:"${password}",locale:"zh_CN"}`;
      const { appLoginToken } = (await post('user/login', login)).result as { appLoginToken: string };
      return post(path, params, appLoginToken);
    },
    /** Plain HTTP from the phone. */
    async http(url: string, more: Partial<PhoneCalls['http.request'][0]> = {}) {
      const { status, body } = await desk.tab.ask('http.request', { method: 'GET', url, ...more });
      // The phone delivers the body as base64. A buffer keeps binary files such as fonts intact.
      return { status, body: Buffer.from(body, 'base64') };
    },
  };
  beforeEach(async () => {
    // Port 0 lets the system pick a free port, so test files can run side by side. The tab needs
    // the resulting address, and therefore opens second.
    ({ url: desk.url, stop } = await startSandbox({ port: 0, webRoot: '.' }));
    desk.tab = await openTab(`${desk.url.replace('http', 'ws')}/phone`);
  });
  // The arrow function looks up `stop` when the test ends; at this point it has no value yet.
  afterEach(() => stop());
  return desk;
}
