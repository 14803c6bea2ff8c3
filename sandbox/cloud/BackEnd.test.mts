// @vitest-environment node
import { createCipheriv } from 'node:crypto';

import { connectAsync, type MqttClient } from 'mqtt';
import { afterEach, beforeEach, expect, test } from 'vitest';

import type { DeviceRecord } from '../../src/devices/record.ts';
import { settings } from '../../src/shell/settings.ts';
import { startSandbox } from '../server.mts';
import type { SandboxDevice } from '../types.mts';

/**
 * `result` is typed never so that each test can cast it with `as` to the shape it expects. A
 * refusal has a null result and carries its text in both `errorMsg` and `msg`; a success leaves
 * those two empty.
 */
interface BackEndResponse {
  success: boolean;
  result: never;
  successMsg: string[];
  errorMsg: string[];
  msg: string;
}

/**
 * The helpers below read this when they are called, so they work only inside a test, after
 * beforeEach has assigned it.
 */
let sandbox: Awaited<ReturnType<typeof startSandbox>>;
let brokerClients: MqttClient[];

beforeEach(async () => {
  brokerClients = [];
  // Port 0 lets the system pick a free port, so the address has to be taken from `sandbox.url`.
  sandbox = await startSandbox({ port: 0, webRoot: '.' });
});
afterEach(async () => {
  // Clients are closed before the server stops. The argument true closes them at once, without
  // waiting for messages that are still unacknowledged.
  for (const client of brokerClients) client.end(true);
  await sandbox.stop();
});

/**
 * ECB takes no initialization vector, hence the null. The two base64 pieces can be joined because
 * Node holds back bytes that do not fill a group of three until `final`. A text of 10 bytes is
 * padded to 16, and the pieces together have 24 characters.
 */
function encrypt(text: string) {
  const cipher = createCipheriv('des-ede3-ecb', settings.requestKey, null);
  return cipher.update(text, 'utf8', 'base64') + cipher.final('base64');
}

/** A client of the back end, like the app on one phone. */
class App {
  /**
   * While this is undefined, `request` leaves the xAuthToken header out. After a refused sign-in
   * it is an empty string, and the header is sent with no value.
   */
  token: string | undefined;

  /**
   * Omitting `parameters` posts no body at all, whereas '{}' posts an encrypted empty object. The
   * HTTP status is not checked: a reply with status 500 resolves like any other as long as it is
   * JSON, and only a failed connection or unreadable JSON rejects.
   */
  async request(path: string, parameters?: string, field = 'params'): Promise<BackEndResponse> {
    const body = new FormData();
    body.set(field, encrypt(parameters ?? ''));
    // No content type is set here, because fetch derives it from the FormData together with the
    // multipart boundary, without which the form could not be split into fields.
    const headers: Record<string, string> = this.token === undefined ? {} : { xAuthToken: this.token };
    const response = await fetch(`${sandbox.url}/api/${path}`, {
      method: 'POST',
      headers,
      body: parameters === undefined ? undefined : body,
    });
    return (await response.json()) as BackEndResponse;
  }

  /**
   * The old token is dropped first, so that the login request goes out without it. Phone and
   * password are put into the literal as they are, so a caller has to escape quotes itself: the
   * test below passes a backslash and a quote to mean a quote.
   */
  async signIn(phone = '13800138000', password = '123456', code = '+86') {
    this.token = undefined;
    const literal = `{dianHuaQuHao:"${code}",phone:"${phone}",password:"${password}",locale:"en_US"}`;
    const response = await this.request('user/login?lang=en_US', literal);
    // A refused login has a null result, which makes the token an empty string. Later requests
    // then count as not signed in instead of using the previous account.
    this.token = (response.result as { appLoginToken?: string } | null)?.appLoginToken ?? '';
    return response;
  }

  async fetchCategories() {
    const { result } = await this.request('userDevice/getAllUserDeviceClassify');
    return result as { businessId: string; name: string }[];
  }

  /**
   * The id is looked up again on each call, so it fits the account that is signed in now. If no
   * category has this name, the query contains the word "undefined" as the id.
   */
  async fetchDevices(name: string) {
    const id = (await this.fetchCategories()).find(c => c.name === name)?.businessId;
    return (await this.request(`userDevice/getDevicesByClassifyId?classifyId=${id}`)).result as DeviceRecord[];
  }

  /**
   * Only the MAC address is taken from the record, so passing a device that is already in an
   * account means adding it again. The literal ends with a comma before the brace, which strict
   * JSON would refuse but the back end has to read.
   */
  async addDevice({ macAddress }: DeviceRecord, nickName: string, category: string) {
    const id = (await this.fetchCategories()).find(c => c.name === category)?.businessId;
    const text = `{userClassifyBusinessId:"${id}",productCode:"",nickName:"${nickName}",macAddress:"${macAddress}",}`;
    return (await this.request('userDevice/createUserDevice', text)).success;
  }
}

/**
 * Arguments that are left out take the defaults of `signIn`. The outcome of the login is not
 * checked, so wrong credentials show only at the first request that needs an account.
 */
async function openSignedInApp(...account: [phone?: string, password?: string, code?: string]) {
  const app = new App();
  await app.signIn(...account);
  return app;
}

/** Connects to the broker. `receivedMessages` contains each received message as [topic, text, retained]. */
async function connectToBroker(...topics: string[]) {
  // Replacing the first "http" turns http into ws. With a reconnect period of 0 the client stays
  // disconnected once it is cut off, which the last test relies on. The random id matters because
  // a broker drops a connected client when another one arrives with the same id.
  const client = await connectAsync(`${sandbox.url.replace('http', 'ws')}/mqtt`, {
    protocolVersion: 4,
    reconnectPeriod: 0,
    resubscribe: false,
    clientId: `app${crypto.randomUUID()}`,
  });
  brokerClients.push(client);
  const receivedMessages: [string, string, boolean][] = [];
  // The listener is attached before subscribing, because the broker may send retained messages as
  // soon as it handles the subscription, and they would be lost otherwise.
  client.on('message', (topic, text, packet) => receivedMessages.push([topic, text.toString(), packet.retain]));
  for (const topic of topics) await client.subscribeAsync(topic, { qos: 1 });
  return { client, receivedMessages };
}

/**
 * Without a body, `body && …` stays undefined, which GET requires, since fetch throws on a GET
 * with a body. The raw response is returned so that tests can check its status or read it as text.
 */
const callControl = (path: string, body?: object, method = 'POST') =>
  fetch(`${sandbox.url}/sandbox/${path}`, { method, body: body && JSON.stringify(body) });

test('requests about an account need the token that signing in returns', async () => {
  const app = new App();
  expect(await app.signIn('13800138000', 'wrong')).toMatchObject({
    success: false,
    errorMsg: ['Wrong account or password'],
    msg: 'Wrong account or password',
  });
  // The `lang=en_US` of the login counted for that one request only, so this refusal is in the
  // default language again. Posting setLanguage on the next line changes the default for callers
  // without cookies, as this client is.
  expect((await app.request('userDevice/getAllUserDeviceClassify')).msg).toBe('请重新登录');
  await app.request('user/setLanguage?lang=en_US');
  expect((await app.request('userDevice/getAllUserDeviceClassify')).errorMsg).toEqual(['Please login again']);

  expect((await app.signIn()).result).toMatchObject({ phone: '+86-13800138000' });
  expect(await app.fetchDevices((await app.fetchCategories())[0]!.name)).toContainEqual(
    expect.objectContaining({ share: false, productBusinessId: expect.any(String), businessId: expect.any(String) }),
  );
  // The sandbox refuses parameters in the wrong form field, so that tests notice if the app uses the wrong field.
  expect((await app.request('user/getCurUserInfo', '{}', 'param')).success).toBe(false);
  expect(await app.request('user/getCurUserInfo', '{}')).toMatchObject({ result: { parentBusinessId: null } });
});

test('each phone gets messages in the language that it has set', async () => {
  const post = (path: string, cookie = '') =>
    fetch(`${sandbox.url}/api/${path}`, { method: 'POST', headers: { cookie } });
  const phones: string[] = [];
  // Only the name and value before the first semicolon are kept, since the attributes after it do
  // not belong in a Cookie header. Chinese is set last and is thus the common fallback, so the
  // English refusal below can only come from the first phone's own cookie.
  for (const lang of ['en_US', 'zh_CN'])
    phones.push((await post(`user/setLanguage?lang=${lang}`)).headers.getSetCookie()[0]!.split(';')[0]!);
  const refusals = phones.map(async cookie => (await post('userDevice/getAllUserDeviceClassify', cookie)).json());
  expect(await Promise.all(refusals)).toMatchObject([{ msg: 'Please login again' }, { msg: '请重新登录' }]);
});

test('an account can be registered, recovered and renamed with verification codes, and then cancelled', async () => {
  const app = new App();
  // Asks for a code as the app would, then reads it through the control endpoint, in place of the
  // text message that a real phone would get.
  const requestCode = async (phone: string, dialCode = '+86') => {
    expect(
      (await app.request('code/sendMsgCode?lang=en_US', `{dianHuaQuHao:"${dialCode}",phone:"${phone}"}`)).success,
    ).toBe(true);
    return (await callControl(`code/${phone}`, undefined, 'GET')).text();
  };
  const register = (msgCode: string) =>
    app.request('user/register', `{dianHuaQuHao:"+86",phone:"139",msgCode:"${msgCode}",region:"1",password:"a\\"b"}`);
  // The plus sign is written as %2B because a bare one in a query is read as a space. Success
  // means that no account has the number.
  const isFree = async (phone: string) => (await app.request(`user/getUserByAccount?account=%2B86-${phone}`)).success;

  expect(await isFree('139')).toBe(true);
  const firstCode = await requestCode('139');
  // A wrong code must not use up the right one: the next line registers with the code that was
  // sent before this attempt.
  expect((await register('0')).success).toBe(false);
  expect((await register(firstCode)).success).toBe(true);
  expect(await isFree('139')).toBe(false);
  expect((await app.signIn('139', 'a\\"b')).success).toBe(true);

  const form = `{dianHuaQuHao:"+86",phone:"139",msgCode:"${await requestCode('139')}",newpassword:"new",qrnewpassword:"new"}`;
  expect((await app.request('user/getBackPassword', form)).success).toBe(true);
  expect((await app.signIn('139', 'new')).success).toBe(true);

  // The change needs a code for each of the two numbers. `changeAccount` sends the same old code
  // both times, so the refused attempt must leave that code valid for the second one.
  const [oldPhoneCode, newPhoneCode] = [await requestCode('139'), await requestCode('140')];
  const changeAccount = (newCode: string) =>
    app.request(
      'user/changeAccount',
      `{type:"phone",oldDianHuaQuHao:"+86",oldPhone:"139",oldMsgCode:"${oldPhoneCode}",newDianHuaQuHao:"+86",newMsgCode:"${newCode}",newPhone:"140"}`,
    );
  expect((await changeAccount('0')).success).toBe(false);
  expect((await changeAccount(newPhoneCode)).success).toBe(true);
  expect(await isFree('139')).toBe(true);

  // The token still comes from signing in as 139, so it has to outlive the change of number to
  // 140. This path is one of those that expect the field "param".
  expect((await app.request('user/cancelUser', '{}', 'param')).success).toBe(true);
  expect((await app.signIn('140', 'new')).success).toBe(false);
  // A cancelled number stays taken although nobody can sign in with it. The refused login has just
  // emptied the token, so this also shows that the query needs no account.
  expect(await isFree('140')).toBe(false);
});

test('a shared device appears in the other account at once, and only the owner can share it', async () => {
  const owner = await openSignedInApp();
  const friend = await openSignedInApp('owner@example.com', '123456', '+1');
  // Subscribed before anything is shared, so that the message about the share cannot be missed.
  const { receivedMessages } = await connectToBroker('newshareowner@example.com');
  const device = (await owner.fetchDevices('Greenhouse')).find(d => d.childDevices);
  const channel = device!.childDevices![1]!;
  const rename = ({ businessId }: DeviceRecord, name: string) =>
    owner.request('userDevice/updateUserDeviceName', `{businessId:"${businessId}",nickName:"${name}"}`);
  // Both names are changed before the device is shared, so that the checks below can tell whether
  // the recipient gets the owner's names for the device and for its channel.
  await rename(device!, 'Seedlings');
  await rename(channel, 'Mist');
  const share = (app: App, id: string, to: string) =>
    app.request('userDevice/createDeviceShare', `{businessId:"${id}",shareUserPhone:"${to}"}`);

  expect((await friend.fetchCategories()).map(c => c.name)).toEqual(['My devices']);
  expect((await share(owner, device!.businessId, '+1-owner@example.com')).success).toBe(true);
  expect((await share(owner, device!.businessId, '+1-owner@example.com')).success).toBe(false);
  // The message comes over a different connection than the reply to the request, so it may arrive
  // later and has to be polled for.
  await expect.poll(() => receivedMessages).toHaveLength(1);

  // This category exists only while something is shared with the account: the list of names is the
  // same before the share and after its removal.
  const [received] = await friend.fetchDevices('接收到的分享设备');
  expect(received).toMatchObject({
    macAddress: device!.macAddress,
    nickName: 'Seedlings',
    share: true,
    shareUserPhone: '+86-13800138000',
  });
  expect(received!.childDevices![1]).toMatchObject({ macAddress: channel.macAddress, nickName: 'Mist', share: true });
  // Tries the id from the friend's list and then the one from the owner's list, so that neither
  // gives the friend a way to pass the device on.
  expect((await share(friend, received!.businessId, '+86-13800138001')).success).toBe(false);
  expect((await share(friend, device!.businessId, '+86-13800138001')).success).toBe(false);

  // Sharing names the recipient by account, but ending the share takes the recipient's id, which
  // this list provides.
  const { result } = await owner.request('userDevice/getDeviceShareUsers', `{businessId:"${device!.businessId}"}`);
  const [user] = result as { businessId: string }[];
  await owner.request(
    'userDevice/deleteDeviceShare',
    `{businessId:"${device!.businessId}",userBusinessId:"${user!.businessId}"}`,
  );
  expect((await friend.fetchCategories()).map(c => c.name)).toEqual(['My devices']);
});

test('an owner can add a device again with another name and category, but a recipient of a share cannot', async () => {
  const owner = await openSignedInApp();
  const friend = await openSignedInApp('owner@example.com', '123456', '+1');
  const [lamp] = await owner.fetchDevices('Home');
  const share = `{businessId:"${lamp!.businessId}",shareUserPhone:"+1-owner@example.com"}`;
  await owner.request('userDevice/createDeviceShare', share);

  expect(await friend.addDevice(lamp!, 'Mine', 'My devices')).toBe(false);
  expect(await owner.addDevice(lamp!, 'Porch', 'Workshop')).toBe(true);
  // Both categories are searched, so a second copy left behind in Home would make the list two
  // long. The comparison also requires that everything but the name, including the id, is
  // unchanged.
  const ownedDevices = [...(await owner.fetchDevices('Home')), ...(await owner.fetchDevices('Workshop'))];
  expect(ownedDevices.filter(d => d.macAddress === lamp!.macAddress)).toEqual([{ ...lamp, nickName: 'Porch' }]);
  // Adding the device again neither ends the share nor renames it: the friend keeps the name from
  // the time of sharing.
  expect(await friend.fetchDevices('接收到的分享设备')).toMatchObject([{ nickName: lamp!.nickName, share: true }]);
});

test('categories can be added, sorted and deleted, and their devices moved and deleted, but not by the visitor', async () => {
  const app = await openSignedInApp();
  const [first, second] = await app.fetchCategories();
  await app.request('userDevice/createUserDeviceClassify', '{name:"My \\"new\\" one"}');
  const added = (await app.fetchCategories()).at(-1)!;
  expect(added.name).toBe('My "new" one');

  const ids = (await app.fetchDevices(first!.name)).slice(0, 2).map(d => d.businessId);
  const move = `{deviceBusinessIds:${JSON.stringify(ids)},userClassifyBusinessId:"${added.businessId}"}`;
  await app.request('userDevice/updateUserDeviceClassifyIdBatch', move);
  expect((await app.fetchDevices(added.name)).map(d => d.businessId)).toEqual(ids);

  // The index becomes the sort value: the added category gets 0, the former first 1 and the former
  // second 2. The array is posted as it is, without an object around it.
  const order = [added, first!, second!].map(({ businessId }, sort) => ({ businessId, sort }));
  await app.request('userDevice/batchUpdateSort', JSON.stringify(order));
  expect((await app.fetchCategories())[0]).toEqual(added);

  // Deleting a category must keep its devices. They return to the category they were moved from,
  // where others remain, so the check accepts them in any order.
  await app.request('userDevice/deleteUserDeviceClassify', `{businessId:"${added.businessId}"}`);
  expect((await app.fetchDevices(first!.name)).map(d => d.businessId)).toEqual(expect.arrayContaining(ids));
  await app.request('userDevice/deleteUserDeviceBatch', `{deviceBusinessIds:${JSON.stringify(ids)}}`);
  expect((await app.fetchDevices(first!.name)).map(d => d.businessId)).not.toContain(ids[0]);

  const visitor = await openSignedInApp(settings.visitorAccount, settings.visitorPassword);
  // The call is well formed, and a similar one succeeded for the member above, so the account is
  // what makes the difference.
  expect((await visitor.request('userDevice/createUserDeviceClassify', '{name:"x"}')).success).toBe(false);
});

test('a sub-account sees and manages only the categories that were granted to it', async () => {
  const app = await openSignedInApp();
  const [category] = await app.fetchCategories();
  // %26 is an encoded ampersand, so the password is "1&2"; a bare one would end the parameter
  // after the 1.
  const creation = await app.request('user/createChildUser?childName=anna&password=1%262&nickName=Anna');
  const { businessId } = creation.result as { businessId: string };
  const anna = await openSignedInApp('anna', '1&2');
  expect(await anna.fetchCategories()).toEqual([]);
  const grant = `classifyBusinessId=${category!.businessId}&childBusinessId=${businessId}`;
  await app.request(`user/createChildUserDeviceClassify?${grant}`);
  expect(await anna.fetchCategories()).toEqual([category]);
  const [device] = await anna.fetchDevices(category!.name);
  // Unlike the recipient of a share, a sub-account works on the owner's own record: the name that
  // it gives here shows up in the main account on the next line.
  expect(await anna.addDevice(device!, 'By Anna', category!.name)).toBe(true);
  expect((await app.fetchDevices(category!.name))[0]!.nickName).toBe('By Anna');
  expect(await anna.fetchDevices(category!.name)).toEqual(await app.fetchDevices(category!.name));
  expect((await app.request('user/queryChildUserDeviceClassify', '{}')).result).toMatchObject([
    { businessId, userName: 'Anna', phone: '+86-anna', listDeviceClassify: [category] },
  ]);
});

test('the broker keeps a retained message until an empty one deletes it', async () => {
  const { client, receivedMessages } = await connectToBroker('t');
  // A subscriber that is already there gets this as an ordinary message, with the retain flag off.
  // Subscribing again on the next line makes the broker send the kept copy, now with the flag on.
  await client.publishAsync('t', 'on', { qos: 1, retain: true });
  await client.subscribeAsync('t', { qos: 1 });
  // The empty message is still delivered to current subscribers, but it removes the kept one, so
  // the third subscription brings nothing.
  await client.publishAsync('t', '', { qos: 1, retain: true });
  await client.subscribeAsync('t', { qos: 1 });
  // Marks the end: once this has arrived, everything sent before it has too, and the whole list
  // can be compared.
  await client.publishAsync('t', 'end', { qos: 1 });
  await expect.poll(() => receivedMessages.at(-1)?.[1]).toBe('end');
  expect(receivedMessages).toEqual([
    ['t', 'on', false],
    ['t', 'on', true],
    ['t', '', false],
    ['t', 'end', false],
  ]);
});

test('the query whether a device is online gets a reply for online and for offline devices', async () => {
  const devices = (await (await callControl('devices', undefined, 'GET')).json()) as SandboxDevice[];
  const { mac } = devices.find(d => d.online)!;
  const { client, receivedMessages } = await connectToBroker(`returnisonline${mac}`, `${mac}/returnisonline`);
  // Gives the topic and the flag of the newest message, such as [topic, true] for
  // {"isOnLine":true}, or undefined while nothing has arrived, so that polling goes on.
  const getLastReport = () => {
    const lastMessage = receivedMessages.at(-1);
    if (!lastMessage) return undefined;
    const [topic, text] = lastMessage;
    return [topic, (JSON.parse(text) as { isOnLine: boolean }).isOnLine];
  };
  // A new client gets this report without sending a query, because the broker has retained it.
  await expect.poll(getLastReport).toEqual([`returnisonline${mac}`, true]);
  await callControl(`device/${mac}`, { online: false });
  await expect.poll(getLastReport).toEqual([`returnisonline${mac}`, false]);
  // Emptied in place, because the listener keeps adding to this same array. The next report can
  // then only be a new one.
  receivedMessages.length = 0;
  await client.publishAsync(`${mac}/findisonline`, '{}');
  await expect.poll(getLastReport).toEqual([`${mac}/returnisonline`, false]);
  await callControl('reset');
  // A new client is needed to see what the broker has retained: its first message must already be
  // the report from after the reset, not the earlier offline one.
  await connectToBroker(`returnisonline${mac}`).then(connection =>
    expect.poll(() => connection.receivedMessages[0]?.[1]).toContain('true'),
  );
});

test('the control endpoints return the log, override responses and disconnect the broker', async () => {
  const app = new App();
  await app.signIn();
  // The override holds for two calls and the third gets the normal reply. Status 500 goes
  // unnoticed by `request`, which looks only at the body.
  await callControl('answer', { path: '/api/user/getCurUserInfo', times: 2, body: { success: false }, status: 500 });
  expect(await app.request('user/getCurUserInfo', '{}')).toEqual({ success: false });
  expect(await app.request('user/getCurUserInfo', '{}')).toEqual({ success: false });
  expect((await app.request('user/getCurUserInfo', '{}')).success).toBe(true);
  // Without `times` this holds for one call, as the same path answers again further down.
  await callControl('answer', { path: '/api/user/getCurUserInfo', drop: true });
  await expect(app.request('user/getCurUserInfo', '{}')).rejects.toThrow('fetch failed');
  // Refused for lacking a path, for lacking a topic, and for a topic with the wildcard #, which
  // MQTT allows in subscriptions but not in publishing.
  const invalidControls: [path: string, body: object][] = [
    ['answer', { times: 1 }],
    ['device/A4:C1:38:00:00:01', { publish: { text: 'to nobody' } }],
    ['device/A4:C1:38:00:00:01', { publish: { topic: 'a/#', text: '{}' } }],
  ];
  for (const [path, body] of invalidControls) expect((await callControl(path, body)).status).toBe(400);

  await callControl('log', undefined, 'DELETE');
  await app.request('user/getCurUserInfo?lang=en_US&more=a%20~%2B1', '{}');
  const { client } = await connectToBroker('t');
  await client.publishAsync('t', '{param:on}', { qos: 1 });
  const { clientId } = client.options;
  // An array must match in length and order, so the log may hold nothing else, not even the
  // control calls. The path is logged with its escapes as sent, and the form text decrypted.
  expect(await (await callControl('log', undefined, 'GET')).json()).toMatchObject([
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

  await callControl('broker', { down: 60 });
  await expect.poll(() => client.connected).toBe(false);
  // While the broker is down, the server closes the connection before answering the upgrade, which
  // Node reports with this text.
  await expect(connectToBroker()).rejects.toThrow('socket hang up');
  await callControl('broker', { down: 0 });
  await connectToBroker();
});
