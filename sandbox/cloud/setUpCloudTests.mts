/** The back end over the seeded devices, without a server, for its tests: time is moved by hand. */
import { beforeEach, vi } from 'vitest';

import { setUpDeviceTests } from '../devices/setUpDeviceTests.mts';
import { Cloud } from './Cloud.mts';
import { MAIN, seedStore } from './seed.mts';

interface Answer {
  success: boolean;
  result: never;
  msg: string;
  data: never;
}

/** Called once at the top of a test file: each test begins with a fresh desk. An account's token is its number. */
export function setUpCloudTests() {
  const simulation = setUpDeviceTests();
  const backEnd = {
    simulation,
    cloud: undefined as unknown as Cloud,
    /** The path is given without "/api/", and with "GET " before it where it is no POST. */
    request(address: string, text: string | null = null, token = MAIN.phone) {
      const { pathname: path, searchParams: query } = new URL(`http://sandbox/api/${address.replace('GET ', '')}`);
      const method = address.startsWith('GET ') ? 'GET' : 'POST';
      const { body } = backEnd.cloud.answer({ method, path, query, token, field: 'params', text, isEncrypted: true });
      return JSON.parse(JSON.stringify(body)) as Answer;
    },
    /** The id of the main account's hold on a device. */
    findBindingId: (name: string) => backEnd.cloud.services.store.bindings.findLast(b => b.nickName === name)!.id,
    /** Moves the clock ahead, and waits for the devices' answers. */
    passMinutes: (minutes: number) => {
      simulation.clock.advance(minutes * 60_000);
      vi.advanceTimersByTime(400);
    },
  };
  beforeEach(() => {
    const store = seedStore(simulation.devices);
    for (const account of store.accounts) store.tokens.set(account.phone, account);
    const publish = (topic: string, text: string) => void simulation.published.push({ topic, text, at: Date.now() });
    backEnd.cloud = new Cloud({ store, clock: simulation.clock, publish, print: () => {} });
    backEnd.request('user/setLanguage?lang=en_US');
  });
  return backEnd;
}
