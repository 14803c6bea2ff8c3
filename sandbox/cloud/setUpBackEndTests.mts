/** For tests of the back end with all simulated devices, but without a server. Time is mocked. */
import { beforeEach, vi } from 'vitest';

import { setUpDeviceTests } from '../devices/setUpDeviceTests.mts';
import { BackEnd } from './BackEnd.mts';
import { MAIN_ACCOUNT, seedStore } from './seed.mts';

interface BackEndResponse {
  success: boolean;
  result: never;
  msg: string;
  data: never;
}

/**
 * Call this once at the top of a test file. Each test then gets new accounts and devices. All accounts are signed in.
 * The token of each account is its phone number with the dial code.
 */
export function setUpBackEndTests() {
  const simulation = setUpDeviceTests();
  const setup = {
    simulation,
    backEnd: undefined as unknown as BackEnd,
    /**
     * Sends a request to the back end. `address` is the path without "/api/". For a GET request, put "GET " before the
     * path.
     */
    request(address: string, text: string | null = null, token = MAIN_ACCOUNT.phone) {
      const { pathname: path, searchParams: query } = new URL(`http://sandbox/api/${address.replace('GET ', '')}`);
      const method = address.startsWith('GET ') ? 'GET' : 'POST';
      const { body } = setup.backEnd.handleRequest({
        method,
        path,
        query,
        token,
        field: 'params',
        text,
        isEncrypted: true,
      });
      return JSON.parse(JSON.stringify(body)) as BackEndResponse;
    },
    /** Returns the id that the device with this name has in the main account. */
    findBindingId: (name: string) => setup.backEnd.services.store.bindings.findLast(b => b.nickName === name)!.id,
    /** Moves the clock ahead, and waits for the reports of the devices. */
    passMinutes: (minutes: number) => {
      simulation.clock.advance(minutes * 60_000);
      vi.advanceTimersByTime(400);
    },
  };
  beforeEach(() => {
    const store = seedStore(simulation.devices);
    for (const account of store.accounts) store.tokens.set(account.phone, account);
    const publish = (topic: string, text: string) => void simulation.published.push({ topic, text, time: Date.now() });
    setup.backEnd = new BackEnd({ store, clock: simulation.clock, publish, print: () => {} });
    setup.request('user/setLanguage?lang=en_US');
  });
  return setup;
}
