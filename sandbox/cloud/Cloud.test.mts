// @vitest-environment node
import { createCipheriv } from 'node:crypto';

import { connectAsync, type MqttClient } from 'mqtt';
import { afterEach, beforeEach, expect, test } from 'vitest';

import type { DeviceRecord } from '../../src/devices/record.ts';
import { settings } from '../../src/shell/settings.ts';
import { startSandbox } from '../server.mts';
import type { SandboxDevice } from '../types.mts';

/**
 * Because `result` is never, TypeScript lets a test cast it straight to whatever shape that call
 * returns. The interface covers refusals too, where `result` is in fact null.
 */
interface Answer {
  success: boolean;
  result: never;
  successMsg: string[];
  errorMsg: string[];
  msg: string;
}

let sandbox: Awaited<ReturnType<typeof startSandbox>>;
/**
 * `listen` adds each client that it connects, so that afterEach can close them even when a test
 * fails halfway.
 */
let brokers: MqttClient[];

beforeEach(async () => {
  brokers = [];
  // Each test gets its own sandbox on a port that the system chooses.
  sandbox = await startSandbox({ port: 0, webRoot: '.' });
});
afterEach(async () => {
  for (const client of brokers) client.end(true);
  await sandbox.stop();
});

/**
 * Padding is added even to an empty text, so the result has at least one block of 8 bytes, or 12
 * base64 characters. The key comes from the app's own settings, so both sides agree on it.
 */
function encipher(text: string) {
  const cipher = createCipheriv('des-ede3-ecb', settings.requestKey, null);
  return cipher.update(text, 'utf8', 'base64') + cipher.final('base64');
}

/** One phone with the app on it. */
class App {
  token: string | undefined;

  /**
   * The form is built in any case but sent only if `parameters` is given. With '{}' the back end
   * gets an object without keys; with nothing it gets no form, which suits calls that put their
   * values in the query.
   */
  async ask(path: string, parameters?: string, field = 'params'): Promise<Answer> {
    const body = new FormData();
    body.set(field, encipher(parameters ?? ''));
    const headers: Record<string, string> = this.token === undefined ? {} : { xAuthToken: this.token };
    const answer = await fetch(`${sandbox.url}/api/${path}`, {
      method: 'POST',
      headers,
      body: parameters === undefined ? undefined : body,
    });
    return (await answer.json()) as Answer;
  }

  /**
   * The text is an object literal with bare keys, as the app writes it, not JSON. The dialling
   * code and the phone are sent apart, and the back end joins them: +86 and 13800138000 make
   * "+86-13800138000".
   */
  async signIn(phone = '13800138000', password = '123456', code = '+86') {
    this.token = undefined;
    const literal = `{dianHuaQuHao:"${code}",phone:"${phone}",password:"${password}",locale:"en_US"}`;
    const answer = await this.ask('user/login?lang=en_US', literal);
    // Stores the new token for the calls that follow, or an empty string if the login was refused,
    // so that no earlier account stays in use.
    this.token = (answer.result as { appLoginToken?: string } | null)?.appLoginToken ?? '';
    return answer;
  }

  async categories() {
    const { result } = await this.ask('userDevice/getAllUserDeviceClassify');
    return result as { businessId: string; name: string }[];
  }

  /**
   * Takes two calls, since devices are listed by category id while the tests know only names. The
   * first category with the name is used.
   */
  async devices(name: string) {
    const id = (await this.categories()).find(c => c.name === name)?.businessId;
    return (await this.ask(`userDevice/getDevicesByClassifyId?classifyId=${id}`)).result as DeviceRecord[];
  }

  /**
   * Gives only whether it succeeded, so a test has to fetch the devices again to see what changed.
   */
  async add({ macAddress }: DeviceRecord, nickName: string, category: string) {
    const id = (await this.categories()).find(c => c.name === category)?.businessId;
    const text = `{userClassifyBusinessId:"${id}",productCode:"",nickName:"${nickName}",macAddress:"${macAddress}",}`;
    return (await this.ask('userDevice/createUserDevice', text)).success;
  }
}

/**
 * The tuple keeps each argument optional, so `signedIn()` opens the default account.
 */
async function signedIn(...account: [phone?: string, password?: string, code?: string]) {
  const app = new App();
  await app.signIn(...account);
  return app;
}

/** A client of the broker with all that it has heard, as [topic, text, retained]. */
async function listen(...topics: string[]) {
  // Version 4 is MQTT 3.1.1. Reconnecting is off, so that a connection that fails or is cut stays
  // that way and a test can see it.
  const client = await connectAsync(`${sandbox.url.replace('http', 'ws')}/mqtt`, {
    protocolVersion: 4,
    reconnectPeriod: 0,
    resubscribe: false,
    clientId: `app${crypto.randomUUID()}`,
  });
  // Registered before subscribing, so that the client is closed after the test even if a
  // subscription fails.
  brokers.push(client);
  const receivedMessages: [string, string, boolean][] = [];
  client.on('message', (topic, text, packet) => receivedMessages.push([topic, text.toString(), packet.retain]));
  // Subscribes to one topic after the other, so the broker's log has them in the order of the
  // arguments.
  for (const topic of topics) await client.subscribeAsync(topic, { qos: 1 });
  return { client, receivedMessages };
}

/**
 * Speaks to the sandbox itself, not to the imitated back end: its paths start with /sandbox
 * instead of /api, and bodies are plain JSON.
 */
const control = (path: string, body?: object, method = 'POST') =>
  fetch(`${sandbox.url}/sandbox/${path}`, { method, body: body && JSON.stringify(body) });

test('signing in gives a token, which every other call needs', async () => {
  const app = new App();
  expect(await app.signIn('13800138000', 'wrong')).toMatchObject({
    success: false,
    errorMsg: ['Wrong account or password'],
    msg: 'Wrong account or password',
  });
  // The failed login left an empty token, so the call is refused, and in Chinese, since no
  // language has been posted so far.
  expect((await app.ask('userDevice/getAllUserDeviceClassify')).msg).toBe('请重新登录');
  await app.ask('user/setLanguage?lang=en_US');
  expect((await app.ask('userDevice/getAllUserDeviceClassify')).errorMsg).toEqual(['Please login again']);

  expect((await app.signIn()).result).toMatchObject({ phone: '+86-13800138000' });
  // The category is picked by position, so this check does not depend on what it is called.
  expect(await app.devices((await app.categories())[0]!.name)).toContainEqual(
    expect.objectContaining({ share: false, productBusinessId: expect.any(String), businessId: expect.any(String) }),
  );
  // Plain where it must be enciphered, and the wrong field, are the app's mistakes and show here.
  expect((await app.ask('user/getCurUserInfo', '{}', 'param')).success).toBe(false);
  expect(await app.ask('user/getCurUserInfo', '{}')).toMatchObject({ result: { parentBusinessId: null } });
});

test('each phone is answered in the language that it has posted', async () => {
  // Uses fetch directly, because `App` sends no cookies, and the cookie is what tells the phones
  // apart here.
  const post = (path: string, cookie = '') =>
    fetch(`${sandbox.url}/api/${path}`, { method: 'POST', headers: { cookie } });
  const phones: string[] = [];
  for (const lang of ['en_US', 'zh_CN'])
    phones.push((await post(`user/setLanguage?lang=${lang}`)).headers.getSetCookie()[0]!.split(';')[0]!);
  // Both questions are out at the same time, so a single current language for all phones would get
  // one of them wrong. Promise.all keeps the order of the phones whichever reply comes first.
  const refusals = phones.map(async cookie => (await post('userDevice/getAllUserDeviceClassify', cookie)).json());
  expect(await Promise.all(refusals)).toMatchObject([{ msg: 'Please login again' }, { msg: '请重新登录' }]);
});

test('an account is registered, recovered, changed and cancelled with the codes that it is sent', async () => {
  const app = new App();
  // Each call has the back end issue a code and then fetches it by phone number alone, without the
  // dialling code.
  const code = async (phone: string, dial = '+86') => {
    expect((await app.ask('code/sendMsgCode?lang=en_US', `{dianHuaQuHao:"${dial}",phone:"${phone}"}`)).success).toBe(
      true,
    );
    return (await control(`code/${phone}`, undefined, 'GET')).text();
  };
  // The password in the text is a, an escaped quote and b, so it is stored with a bare quote.
  // Signing in below sends the same escape and thus shows that both calls read it alike.
  const register = (msgCode: string) =>
    app.ask('user/register', `{dianHuaQuHao:"+86",phone:"139",msgCode:"${msgCode}",region:"1",password:"a\\"b"}`);
  const isFree = async (phone: string) => (await app.ask(`user/getUserByAccount?account=%2B86-${phone}`)).success;

  expect(await isFree('139')).toBe(true);
  const first = await code('139');
  expect((await register('0')).success).toBe(false);
  expect((await register(first)).success).toBe(true);
  expect(await isFree('139')).toBe(false);
  expect((await app.signIn('139', 'a\\"b')).success).toBe(true);

  // The code is awaited while the text is put together, so it has been issued before the form is
  // posted.
  const form = `{dianHuaQuHao:"+86",phone:"139",msgCode:"${await code('139')}",newpassword:"new",qrnewpassword:"new"}`;
  expect((await app.ask('user/getBackPassword', form)).success).toBe(true);
  expect((await app.signIn('139', 'new')).success).toBe(true);

  // The codes are requested one after the other, first for the number that the account has, then
  // for the one it is to get.
  const [old, next] = [await code('139'), await code('140')];
  const change = (newCode: string) =>
    app.ask(
      'user/changeAccount',
      `{type:"phone",oldDianHuaQuHao:"+86",oldPhone:"139",oldMsgCode:"${old}",newDianHuaQuHao:"+86",newMsgCode:"${newCode}",newPhone:"140"}`,
    );
  expect((await change('0')).success).toBe(false);
  expect((await change(next)).success).toBe(true);
  // The change moves the account rather than copying it, so the old number can be registered
  // again.
  expect(await isFree('139')).toBe(true);

  expect((await app.ask('user/cancelUser', '{}', 'param')).success).toBe(true);
  // Signing in must fail now, although the password was right before the account was cancelled.
  expect((await app.signIn('140', 'new')).success).toBe(false);
  // The number is not given back: a cancelled account still blocks it.
  expect(await isFree('140')).toBe(false);
});

test('a share reaches the other account at once, and only the owner can give or take it', async () => {
  const owner = await signedIn();
  const friend = await signedIn('owner@example.com', '123456', '+1');
  const { receivedMessages } = await listen('newshareowner@example.com');
  // Picks a device with channels, as the test also follows the name of a single channel through
  // the share.
  const device = (await owner.devices('Greenhouse')).find(d => d.childDevices);
  const channel = device!.childDevices![1]!;
  const rename = ({ businessId }: DeviceRecord, name: string) =>
    owner.ask('userDevice/updateUserDeviceName', `{businessId:"${businessId}",nickName:"${name}"}`);
  await rename(device!, 'Seedlings');
  await rename(channel, 'Mist');
  // Takes the app as an argument, so that the owner and the friend can attempt the same thing.
  const share = (app: App, id: string, to: string) =>
    app.ask('userDevice/createDeviceShare', `{businessId:"${id}",shareUserPhone:"${to}"}`);

  expect((await friend.categories()).map(c => c.name)).toEqual(['My devices']);
  // The recipient is named by the full account, dialling code included. Doing it a second time is
  // refused on the next line, so a device is shared with an account at most once.
  expect((await share(owner, device!.businessId, '+1-owner@example.com')).success).toBe(true);
  expect((await share(owner, device!.businessId, '+1-owner@example.com')).success).toBe(false);
  await expect.poll(() => receivedMessages).toHaveLength(1);

  // The category has this Chinese name although the friend signed in with English.
  const [received] = await friend.devices('接收到的分享设备');
  expect(received).toMatchObject({
    macAddress: device!.macAddress,
    nickName: 'Seedlings',
    share: true,
    shareUserPhone: '+86-13800138000',
  });
  // Channels are shared along with their device and keep their positions, so index 1 is the same
  // channel for both accounts.
  expect(received!.childDevices![1]).toMatchObject({ macAddress: channel.macAddress, nickName: 'Mist', share: true });
  expect((await share(friend, received!.businessId, '+86-13800138001')).success).toBe(false);
  expect((await share(friend, device!.businessId, '+86-13800138001')).success).toBe(false);

  const { result } = await owner.ask('userDevice/getDeviceShareUsers', `{businessId:"${device!.businessId}"}`);
  const [user] = result as { businessId: string }[];
  // Takes two ids: that of the device, and that of the user it is taken back from, which the list
  // above supplied.
  await owner.ask(
    'userDevice/deleteDeviceShare',
    `{businessId:"${device!.businessId}",userBusinessId:"${user!.businessId}"}`,
  );
  expect((await friend.categories()).map(c => c.name)).toEqual(['My devices']);
});

test('an owner adds a device again, under another name and in another category; a friend who shares it cannot', async () => {
  const owner = await signedIn();
  const friend = await signedIn('owner@example.com', '123456', '+1');
  const [lamp] = await owner.devices('Home');
  const share = `{businessId:"${lamp!.businessId}",shareUserPhone:"+1-owner@example.com"}`;
  // Shared before either of the two adds the device, since the friend's attempt is to fail
  // although the device is already in the friend's list.
  await owner.ask('userDevice/createDeviceShare', share);

  expect(await friend.add(lamp!, 'Mine', 'My devices')).toBe(false);
  expect(await owner.add(lamp!, 'Porch', 'Workshop')).toBe(true);
  const held = [...(await owner.devices('Home')), ...(await owner.devices('Workshop'))];
  // One entry, equal to the old record except for its name: the device was moved and renamed, and
  // kept its id.
  expect(held.filter(d => d.macAddress === lamp!.macAddress)).toEqual([{ ...lamp, nickName: 'Porch' }]);
  expect(await friend.devices('接收到的分享设备')).toMatchObject([{ nickName: lamp!.nickName, share: true }]);
});

test('categories and the devices in them change as asked', async () => {
  const app = await signedIn();
  const [first, second] = await app.categories();
  // The quotes inside the name are escaped for the back end's reader, and the check below expects
  // them without backslashes.
  await app.ask('userDevice/createUserDeviceClassify', '{name:"My \\"new\\" one"}');
  // A new category is expected at the end of the list.
  const added = (await app.categories()).at(-1)!;
  expect(added.name).toBe('My "new" one');

  const ids = (await app.devices(first!.name)).slice(0, 2).map(d => d.businessId);
  // A JSON array of strings can stand as it is inside the looser literal.
  const move = `{deviceBusinessIds:${JSON.stringify(ids)},userClassifyBusinessId:"${added.businessId}"}`;
  await app.ask('userDevice/updateUserDeviceClassifyIdBatch', move);
  // Moved devices keep the order in which they were listed.
  expect((await app.devices(added.name)).map(d => d.businessId)).toEqual(ids);

  const order = [added, first!, second!].map(({ businessId }, sort) => ({ businessId, sort }));
  await app.ask('userDevice/batchUpdateSort', JSON.stringify(order));
  // The new order shows in the position only; the category itself reads the same as before.
  expect((await app.categories())[0]).toEqual(added);

  await app.ask('userDevice/deleteUserDeviceClassify', `{businessId:"${added.businessId}"}`);
  // The devices outlive their category and are back where they came from, which the deletion in
  // the next step needs.
  expect((await app.devices(first!.name)).map(d => d.businessId)).toEqual(expect.arrayContaining(ids));
  await app.ask('userDevice/deleteUserDeviceBatch', `{deviceBusinessIds:${JSON.stringify(ids)}}`);
  expect((await app.devices(first!.name)).map(d => d.businessId)).not.toContain(ids[0]);

  const visitor = await signedIn(settings.visitorAccount, settings.visitorPassword);
  expect((await visitor.ask('userDevice/createUserDeviceClassify', '{name:"x"}')).success).toBe(false);
});

test('a sub-account manages the categories that it was granted', async () => {
  const app = await signedIn();
  const [category] = await app.categories();
  // The values stand in the query, so the ampersand in the password is encoded: 1%262 is read as
  // 1, & and 2.
  const made = await app.ask('user/createChildUser?childName=anna&password=1%262&nickName=Anna');
  const { businessId } = made.result as { businessId: string };
  // The child's name takes the place of the phone, and with the default dialling code the account
  // becomes "+86-anna", as the last check shows.
  const anna = await signedIn('anna', '1&2');
  // A new sub-account starts without categories; the main account has to grant each one.
  expect(await anna.categories()).toEqual([]);
  const grant = `classifyBusinessId=${category!.businessId}&childBusinessId=${businessId}`;
  await app.ask(`user/createChildUserDeviceClassify?${grant}`);
  expect(await anna.categories()).toEqual([category]);
  const [device] = await anna.devices(category!.name);
  expect(await anna.add(device!, 'By Anna', category!.name)).toBe(true);
  // The device keeps its first place in the list, so the add changed the existing record and made
  // no second one.
  expect((await app.devices(category!.name))[0]!.nickName).toBe('By Anna');
  expect(await anna.devices(category!.name)).toEqual(await app.devices(category!.name));
  expect((await app.ask('user/queryChildUserDeviceClassify', '{}')).result).toMatchObject([
    { businessId, userName: 'Anna', phone: '+86-anna', listDeviceClassify: [category] },
  ]);
});

test('the broker keeps retained texts until an empty one deletes them', async () => {
  const { client, receivedMessages } = await listen('t');
  await client.publishAsync('t', 'on', { qos: 1, retain: true });
  // Subscribing a second time to the same topic is what brings the retained copy. It arrives
  // flagged true, unlike the live message before it.
  await client.subscribeAsync('t', { qos: 1 });
  await client.publishAsync('t', '', { qos: 1, retain: true });
  // If the empty text had not deleted the retained one, this would add another entry flagged true
  // before "end".
  await client.subscribeAsync('t', { qos: 1 });
  await client.publishAsync('t', 'end', { qos: 1 });
  await expect.poll(() => receivedMessages.at(-1)?.[1]).toBe('end');
  expect(receivedMessages).toEqual([
    ['t', 'on', false],
    ['t', 'on', true],
    ['t', '', false],
    ['t', 'end', false],
  ]);
});

test('the online question is answered for devices that are there and for those that are not', async () => {
  const devices = (await (await control('devices', undefined, 'GET')).json()) as SandboxDevice[];
  const { mac } = devices.find(d => d.online)!;
  // The two topics tell the cases apart: a change of state is reported on the first, and the reply
  // to a question comes on the second.
  const { client, receivedMessages } = await listen(`returnisonline${mac}`, `${mac}/returnisonline`);
  const getLastReport = () =>
    receivedMessages.at(-1) && [
      receivedMessages.at(-1)![0],
      (JSON.parse(receivedMessages.at(-1)![1]) as { isOnLine: boolean }).isOnLine,
    ];
  // The report is retained: some screens never ask.
  await expect.poll(getLastReport).toEqual([`returnisonline${mac}`, true]);
  await control(`device/${mac}`, { online: false });
  await expect.poll(getLastReport).toEqual([`returnisonline${mac}`, false]);
  // Clears the array that the listener writes to, so that the earlier report cannot pass for the
  // reply to the question.
  receivedMessages.length = 0;
  await client.publishAsync(`${mac}/findisonline`, '{}');
  await expect.poll(getLastReport).toEqual([`${mac}/returnisonline`, false]);
  // The reset puts the device back online, and a client that connects afterwards must find that in
  // the retained report.
  await control('reset');
  await listen(`returnisonline${mac}`).then(again =>
    expect.poll(() => again.receivedMessages[0]?.[1]).toContain('true'),
  );
});

test('tests see what the app said, order answers and cut the broker off', async () => {
  const app = new App();
  await app.signIn();
  // An ordered answer replaces the real one for exactly the given number of calls: two here, so
  // the third succeeds.
  await control('answer', { path: '/api/user/getCurUserInfo', times: 2, body: { success: false }, status: 500 });
  expect(await app.ask('user/getCurUserInfo', '{}')).toEqual({ success: false });
  expect(await app.ask('user/getCurUserInfo', '{}')).toEqual({ success: false });
  expect((await app.ask('user/getCurUserInfo', '{}')).success).toBe(true);
  await control('answer', { path: '/api/user/getCurUserInfo', drop: true });
  // With `drop` the connection ends without a response, which fetch turns into a rejection, as if
  // the network had failed.
  await expect(app.ask('user/getCurUserInfo', '{}')).rejects.toThrow('fetch failed');
  const orders: [path: string, order: object][] = [
    ['answer', { times: 1 }],
    ['device/A4:C1:38:00:00:01', { publish: { text: 'to nobody' } }],
    ['device/A4:C1:38:00:00:01', { publish: { topic: 'a/#', text: '{}' } }],
  ];
  for (const [path, order] of orders) expect((await control(path, order)).status).toBe(400);

  // Signing in and the calls so far are in the log too; clearing it leaves only what follows to
  // compare.
  await control('log', undefined, 'DELETE');
  await app.ask('user/getCurUserInfo?lang=en_US&more=a%20~%2B1', '{}');
  const { client } = await listen('t');
  await client.publishAsync('t', '{param:on}', { qos: 1 });
  // The id was made at random in `listen`, so it is read back from the client.
  const { clientId } = client.options;
  expect(await (await control('log', undefined, 'GET')).json()).toMatchObject([
    {
      kind: 'rest',
      method: 'POST',
      path: '/api/user/getCurUserInfo?lang=en_US&more=a%20~%2B1',
      token: app.token,
      field: 'params',
      text: '{}',
      at: expect.any(Number),
    },
    { kind: 'connect', client: clientId },
    { kind: 'subscribe', client: clientId, topic: 't', qos: 1 },
    { kind: 'publish', client: clientId, topic: 't', text: '{param:on}', qos: 1, retain: false },
  ]);

  await control('broker', { down: 60 });
  // The client notices the cut a little later, hence the polling.
  await expect.poll(() => client.connected).toBe(false);
  await expect(listen()).rejects.toThrow('socket hang up');
  // Setting 0 ends the outage at once, without waiting for the time ordered above; the last call
  // passes if it does not reject.
  await control('broker', { down: 0 });
  await listen();
});
