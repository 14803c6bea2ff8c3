/** The bus of a master: the power supplies that are connected to it, and the master's list of their addresses. */
import type { Device } from '../device.mts';
import { positions, isBigModel, isInteger } from '../supplies/registers.mts';
import { createSupply, type SupplySeed, type Supply } from '../supplies/supply.mts';

/** In a command, this address stands for all slaves. */
export const ALL_SLAVES = 255;
/** The highest address that a slave can have. */
const LAST_ADDRESS = 247;

export interface SlaveSeed extends SupplySeed {
  address: number;
  /** The resistance of the simulated load at the output of the supply. 8 by default. */
  ohms?: number;
  /**
   * The online flag in the master's list. With 0, the slave doesn't respond. With 2, the slave responds, but the app
   * doesn't let the user choose it.
   */
  online?: number;
  /** False for a supply that is connected, but not in the master's list yet. */
  isListed?: false;
}

export interface Slave {
  supply: Supply;
  online: number;
}

const isAddress = (value: unknown): value is number => isInteger(value) && value >= 1 && value <= LAST_ADDRESS;

/**
 * Creates a row of the list that the master reports. `slave` is `undefined` if no slave responds at this address. In
 * this case, all values after the address are 0.
 */
function createListRow(address: number, slave: Slave | undefined) {
  if (!slave) return [address, ...Array.from({ length: 17 }, () => 0)];
  const { state } = slave.supply;
  const getValue = (name: keyof typeof positions) => state[positions[name]]!;
  return [
    address,
    Number(isBigModel(state)),
    slave.online,
    getValue('volts'),
    getValue('amperes'),
    // The power in watts.
    getValue('watts') / (isBigModel(state) ? 10 : 100),
    getValue('PROTECT'),
    // 0 for off, 1 for on, 2 for standby.
    getValue('standby') ? 2 : getValue('output'),
    getValue('mode'),
    getValue('input'),
    getValue('fahrenheit'),
    getValue('inside'),
    getValue('probe'),
    // The charge and the energy, in hundredths of an Ah and of a Wh.
    Math.floor(getValue('ampereHours') / 10),
    Math.floor(getValue('wattHours') / 10),
    // The running time in minutes.
    getValue('hours') * 60 + getValue('minutes'),
    getValue('V-SET'),
    getValue('I-SET'),
  ];
}

export function createSlaveBus(device: Device, slaveSeeds: SlaveSeed[]) {
  const connectedSlaves = new Map<number, Slave>();
  const listedAddresses = new Set<number>();
  /**
   * The address of the home slave, whose readings the app's device list and the master's own display show. 0 if the
   * master's list is empty.
   */
  let homeAddress = slaveSeeds[0]?.address ?? 0;

  function addSlave({ address, state, ohms = 8, online = 1 }: SlaveSeed) {
    const supply = createSupply(device, { ...state, SlaveAdd: address });
    supply.setLoad(ohms);
    connectedSlaves.set(address, { supply, online });
  }
  for (const seed of slaveSeeds) {
    addSlave(seed);
    if (seed.isListed !== false) listedAddresses.add(seed.address);
  }

  const getListedAddresses = () => [...listedAddresses].sort((a, b) => a - b);
  /** Returns `undefined` if the address isn't in the master's list, or if the slave doesn't respond. */
  const findOnlineSlave = (address: unknown) => {
    if (!listedAddresses.has(address as number)) return undefined;
    const slave = connectedSlaves.get(address as number);
    return slave?.online ? slave : undefined;
  };

  return {
    connectedSlaves,
    /** Returns the supply with this address, or all supplies for `ALL_SLAVES`. Offline supplies are left out. */
    findSupplies(address: unknown) {
      const addresses = address === ALL_SLAVES ? getListedAddresses() : [address];
      const slaves = addresses.map(findOnlineSlave).filter(slave => slave !== undefined);
      return slaves.map(({ supply }) => supply);
    },
    getHomeAddress: () => homeAddress,
    createListReport: () => ({
      method: 'devlist',
      param: getListedAddresses().map(address => createListRow(address, findOnlineSlave(address))),
      home_addr: homeAddress,
      rate: 9600,
    }),
    /** The commands that change the list, by method. Their arguments are the elements of `param`. */
    editCommands: {
      listadd(address) {
        if (isAddress(address)) listedAddresses.add(address);
      },
      listdel(address) {
        const wasListed = listedAddresses.delete(address);
        if (wasListed && homeAddress === address) homeAddress = getListedAddresses()[0] ?? 0;
      },
      listhome(address) {
        if (listedAddresses.has(address)) homeAddress = address;
      },
      listmodify(from, to) {
        if (!listedAddresses.has(from) || !isAddress(to)) return;
        const slave = findOnlineSlave(from);
        const isAddressTaken = listedAddresses.has(to) || (slave && connectedSlaves.has(to));
        if (isAddressTaken) return;
        listedAddresses.delete(from);
        listedAddresses.add(to);
        if (homeAddress === from) homeAddress = to;
        // An offline slave keeps its address. Only the list changes.
        if (!slave) return;
        connectedSlaves.delete(from);
        connectedSlaves.set(to, slave);
        slave.supply.state[positions.SlaveAdd] = to;
      },
    } satisfies Record<string, (...param: number[]) => void>,
    /** Adds slaves until the list contains `count` addresses. */
    addSlavesUpTo(count: number) {
      for (let address = 1; address <= LAST_ADDRESS && listedAddresses.size < count; address++) {
        if (!connectedSlaves.has(address)) addSlave({ address, state: { 'V-SET': 300 + (address % 19) * 50 } });
        listedAddresses.add(address);
      }
    },
  };
}
