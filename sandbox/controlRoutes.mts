/**
 * The control endpoints of the sandbox. Tests and developers use them to see what the app has sent, and to control the
 * simulated devices, services and phone.
 */
import { Hono, type Context } from 'hono';

import type { BrokerTrouble } from './cloud/broker.mts';
import { validateLoss } from './devices/parts/messageLoss.mts';
import type { Sandbox } from './server.mts';
import { toDeviceRecord } from './cloud/store.mts';
import type { SandboxDevice, SimulatedDevice } from './types.mts';

/**
 * The body of `POST /sandbox/device/<mac>`. It contains new values for fields of the device, and a message to publish.
 * The body can also contain events at the device, such as a pressed key. They aren't listed here, because each family
 * of devices supports different events.
 */
type DeviceControls = Partial<
  Pick<SimulatedDevice, 'online' | 'silent' | 'fail' | 'misses' | 'losesAnswer' | 'losesUpgradeFrom'>
> & {
  upgradeRestsAt?: SimulatedDevice['upgradeRestsAt'] | null;
  publish?: { topic: string; text: string; retain?: boolean };
};

/** The furthest that one request can move the clock ahead, in ms: 31 days. */
const MAX_CLOCK_STEP = 31 * 24 * 3_600_000;

export function createControlRoutes(sandbox: Sandbox) {
  const app = new Hono().onError((error, c) => c.json({ error: error.message }, 400));
  const respondDone = (c: Context) => c.json({ done: true });

  app.get('/log', c => c.json(sandbox.log.getEntries()));
  app.delete('/log', c => {
    sandbox.log.clear();
    return respondDone(c);
  });

  app.get('/devices', c => {
    const { devices, store } = sandbox.simulation;
    const [mainAccount] = store.accounts;
    return c.json(
      devices.map((device): SandboxDevice => {
        const binding = store.bindings.find(b => b.device === device && b.category.owner === mainAccount);
        const { mac, role, category, online } = device;
        const record = binding ? toDeviceRecord(binding) : { ...device.record, businessId: '' };
        return { mac, role, category, online, record };
      }),
    );
  });
  app.get('/device/:mac/files', c => {
    const files = sandbox.simulation.devices.find(d => d.mac === c.req.param('mac'))?.getFiles();
    if (!files) return c.json({ error: 'no such device' }, 404);
    return c.json(Object.fromEntries(Object.entries(files).map(([name, file]) => [name, file.toString('base64')])));
  });
  app.post('/device/:mac', async c => {
    const device = sandbox.simulation.devices.find(d => d.mac === c.req.param('mac'));
    if (!device) return c.json({ error: 'no such device' }, 404);
    const { publish, online, silent, fail, misses, losesAnswer, losesUpgradeFrom, upgradeRestsAt, ...familyControls } =
      await c.req.json<DeviceControls>();
    if (silent !== undefined) device.silent = silent;
    if (online !== undefined) device.online = online;
    if (fail) device.fail = fail;
    if (losesUpgradeFrom !== undefined) device.losesUpgradeFrom = losesUpgradeFrom;
    if (upgradeRestsAt !== undefined) device.upgradeRestsAt = upgradeRestsAt ?? undefined;
    if (misses) device.misses = validateLoss(misses);
    if (losesAnswer) device.losesAnswer = validateLoss(losesAnswer);
    for (const [name, value] of Object.entries(familyControls)) device.applyControl(name, value);
    if (publish) {
      const { topic, text, retain } = publish;
      if (!/^[^+#]+$/.test(topic ?? '') || typeof text !== 'string')
        throw new Error('"publish" needs "topic" and "text"');
      sandbox.simulation.broker.publish(topic, text, retain);
    }
    return respondDone(c);
  });

  /** Overrides the next responses of the back end. */
  app.post('/answer', async c => {
    sandbox.requestInterceptor.addOverride(await c.req.json());
    return respondDone(c);
  });
  /** Disconnects all clients for `down` seconds, or makes the broker misbehave. */
  app.post('/broker', async c => {
    const { down, trouble } = await c.req.json<{ down?: number; trouble?: BrokerTrouble | null }>();
    if (trouble !== undefined) sandbox.simulation.broker.trouble = trouble ?? undefined;
    if (down !== undefined) sandbox.disconnectBroker(down);
    return respondDone(c);
  });
  /** Moves the clock of the sandbox ahead. */
  app.post('/clock', async c => {
    const { minutes = 0, seconds = 0 } = await c.req.json<{ minutes?: number; seconds?: number }>();
    const ms = minutes * 60_000 + seconds * 1000;
    const isValid = ms >= 0 && ms <= MAX_CLOCK_STEP;
    if (!isValid) throw new Error('the clock moves ahead only, by a month at most');
    sandbox.simulation.clock.advance(ms);
    return c.json({ now: sandbox.simulation.clock.now() });
  });
  app.get('/phone', c => c.json(sandbox.simulation.phone.getResourcesInUse()));
  /**
   * Sets how many credits the main account has for a device's product. `type` is the kind of credits: 1 stands for log
   * credits.
   */
  app.post('/credits', async c => {
    const { mac, type = 1, count } = await c.req.json<{ mac: string; type?: number; count: number }>();
    const { devices, store } = sandbox.simulation;
    const product = devices.find(d => d.mac === mac)?.record.productBusinessId;
    if (!product || !Number.isInteger(count)) throw new Error('"credits" needs the "mac" of a device and a "count"');
    const mainAccount = store.accounts[0]!;
    const currentCount = store.ledger.getBalance(mainAccount, type, product);
    store.ledger.addCredits(mainAccount, type, product, count - currentCount);
    return respondDone(c);
  });
  app.post('/phone', async c => {
    sandbox.simulation.phone.applyControl(await c.req.json());
    return respondDone(c);
  });
  app.post('/reset', async c => {
    await sandbox.reset();
    return respondDone(c);
  });

  /**
   * Returns the last verification code that was sent to a phone number or e-mail address. The dial code can be omitted.
   */
  app.get('/code/:account', c => {
    const account = c.req.param('account');
    const isRecipient = (name: string) => name === account || name.endsWith(`-${account}`);
    const lastEntry = [...sandbox.simulation.store.codes].findLast(([recipient]) => isRecipient(recipient));
    if (!lastEntry) return c.text('no code was sent', 404);
    const [, code] = lastEntry;
    return c.text(code);
  });
  /**
   * Enables alarm notices in WeChat for an account of the app. In reality, users follow the manufacturer in WeChat, and
   * then get a message with a link. Opening the link has the same effect as this request.
   */
  app.get('/follow/:account', c => {
    const account = sandbox.simulation.store.findAccount(c.req.param('account'));
    if (!account) return c.text('no such account', 404);
    account.gzhOpenId = `service-${account.id}`;
    return c.text('Linked');
  });
  // Without this route, an unknown path would return the app's index page.
  app.all('*', c => c.json({ error: `no such control: ${c.req.method} ${c.req.path}` }, 404));
  return app;
}
