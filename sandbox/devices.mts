/** The modules on the desk: who they are, where the account keeps them, and how each starts. */
import { settings, type ProductSetting } from '../src/shell/settings.ts';
import type { SeedDevices, VirtualDevice } from './types.mts';
import { Device, type Family } from './devices/device.mts';
import { offlineController, pcStick, relay } from './devices/relays.mts';
import { thermostat } from './devices/thermostats.mts';

interface Seed {
  role: string;
  nickName: string;
  /** The route that opens its screen. */
  opens: string;
  /**
   * A key of `settings.products`, not an id. The record gets the id behind it as its product
   * class.
   */
  kind: ProductSetting;
  /**
   * Also a key of `settings.products`. Without it, the record gets an id made from the running
   * number: the first seed's ends in 000000000001, so no two such seeds share a product.
   */
  product?: ProductSetting;
  family: Family;
  online?: false;
  version?: string;
  /** Further fields of the record. */
  record?: Partial<VirtualDevice['record']>;
  /** Last byte of the address, where it matters. */
  end?: string;
}

/**
 * The keys are the categories. The families are created once, when the module loads, and every
 * call of `seedDevices` passes on the same ones, so state kept in a family would outlive a reset.
 */
const desk: Record<string, Seed[]> = {
  Home: [
    {
      role: 'relay',
      nickName: 'Living room lamp',
      opens: 'SheBeiCaoZuo',
      kind: 'relaySwitchClassId',
      family: relay({ on: true }),
    },
    {
      role: 'relay with PWM',
      nickName: '卧室调光灯',
      opens: 'SheBeiCaoZuo',
      kind: 'relaySwitchClassId',
      product: 'pwmRelayProductId',
      family: relay({ pwm: true }),
    },
    {
      role: 'PC power-on stick',
      nickName: 'Study PC',
      opens: 'SheBeiCaoZuoKaiJiBangScreen',
      kind: 'relaySwitchClassId',
      product: 'powerPictureProductId',
      family: pcStick(),
    },
    {
      role: 'thermostat',
      nickName: '客厅地暖',
      opens: 'SheBeiCaoZuoWenDu01Screen',
      kind: 'thermostatClassId',
      family: thermostat(),
    },
  ],
  Workshop: [
    {
      role: 'relay',
      nickName: '空压机',
      opens: 'SheBeiCaoZuo',
      kind: 'relaySwitchClassId',
      family: relay({ retained: true }),
    },
    {
      role: 'relay',
      nickName: 'Band saw socket',
      opens: 'SheBeiCaoZuo',
      kind: 'relaySwitchClassId',
      family: relay(),
      online: false,
    },
    {
      role: 'offline controller',
      nickName: 'Dust extractor',
      opens: 'SheBeiCaoZuoLiXianKongZhiQi',
      kind: 'relaySwitchClassId',
      family: offlineController(),
    },
  ],
};

/** The same numbers at every start, so that a test can be repeated. */
function dice(seed: number) {
  return () => {
    // `| 0` wraps the sum to 32 bits, so the state stays an integer however often this is called.
    seed = (seed + 0x6d2b79f5) | 0;
    let t = Math.imul(seed ^ (seed >>> 15), 1 | seed);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    // `>>> 0` makes the mixed bits unsigned. The division then gives a number from 0 up to, but
    // not including, 1.
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}

export const seedDevices: SeedDevices = (world, load) => {
  // All devices draw from this one sequence, so an additional draw by one device changes the
  // numbers that the others get.
  const random = dice(1);
  let count = 0;
  const make = (
    category: string,
    { role, nickName, opens, kind, product, family, online, version, record, end }: Seed,
  ) => {
    // Four hexadecimal digits, split into two bytes of the address. Device 1 gets
    // A4:C1:38:00:00:01; with an `end` of 7F it would get A4:C1:38:00:01:7F. The counter stays in
    // the address, so equal ends don't clash.
    const number = (++count).toString(16).toUpperCase().padStart(4, '0');
    const mac = `A4:C1:38:${number.slice(0, 2)}:${end ? `${number.slice(2)}:${end}` : `00:${number.slice(2)}`}`;
    return new Device(
      world,
      random,
      mac,
      role,
      category,
      {
        macAddress: mac,
        nickName,
        controllerURL: opens,
        productClassifyBusinessId: settings.products[kind],
        productBusinessId: product
          ? settings.products[product]
          : `9a0d0c70-0000-4000-9000-${String(count).padStart(12, '0')}`,
        guJianBanBen: 'V1.3.0',
        guJianDownLoadUrl: 'https://firmware.example/module/V1.3.0.bin',
        ...record,
      },
      family,
      { online, version },
    );
  };
  // Seeds are numbered in the order of the table, across categories: Home has 1 to 4 and Workshop
  // 5 to 7. Inserting a seed changes the addresses of all later ones.
  return Object.entries(desk).flatMap(([category, seeds]) => seeds.map(seed => make(category, seed)));
};
