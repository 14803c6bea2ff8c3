/** The back end over the seeded devices, without a server, for its tests: time is moved by hand. */
import { beforeEach, vi } from 'vitest';

import { testDevices } from '../devices/testDevices.mts';
import { Cloud } from './cloud.mts';
import { MAIN, seedStore } from './seed.mts';

interface Answer {
  success: boolean;
  result: never;
  msg: string;
  data: never;
}

/** Called once at the top of a test file: each test begins with a fresh desk. An account's token is its number. */
export function testCloud() {
  const desk = testDevices();
  const back = {
    desk,
    cloud: undefined as unknown as Cloud,
    /** The path is given without "/api/", and with "GET " before it where it is no POST. */
    ask(address: string, text: string | null = null, token = MAIN.phone) {
      const { pathname: path, searchParams: query } = new URL(`http://sandbox/api/${address.replace('GET ', '')}`);
      const method = address.startsWith('GET ') ? 'GET' : 'POST';
      const { body } = back.cloud.answer({ method, path, query, token, field: 'params', text, enciphered: true });
      return JSON.parse(JSON.stringify(body)) as Answer;
    },
    /** The id of the main account's hold on a device. */
    idOf: (name: string) => back.cloud.services.store.bindings.findLast(b => b.nickName === name)!.id,
    /** Moves the clock ahead, and waits for the devices' answers. */
    pass: (minutes: number) => {
      desk.clock.moveAhead(minutes * 60_000);
      vi.advanceTimersByTime(400);
    },
  };
  beforeEach(() => {
    const store = seedStore(desk.devices);
    for (const account of store.accounts) store.tokens.set(account.phone, account);
    const publish = (topic: string, text: string) => void desk.said.push({ topic, text, at: Date.now() });
    back.cloud = new Cloud({ store, clock: desk.clock, publish, tell: () => {} });
    back.ask('user/setLanguage?lang=en_US');
  });
  return back;
}
