/** The bus behind a master: the supplies that are wired to it, and the addresses that the master asks for. */
import type { Device } from '../device.mts';
import { positions, isBig, isWhole } from '../supplies/registers.mts';
import { createSupply, type SupplySeed, type Supply } from '../supplies/supply.mts';

export const ALL_SLAVES = 255;
const LAST_ADDRESS = 247;

export interface SlaveSeed extends SupplySeed {
  address: number;
  ohms?: number;
  /** The online flag of its row; with 0 it does not answer. */
  online?: number;
  /** It is wired, but the master has yet to be told of it. */
  isListed?: false;
}

export interface Slave {
  unit: Supply;
  online: number;
}

const isAddress = (value: unknown): value is number => isWhole(value) && value >= 1 && value <= LAST_ADDRESS;

function createRow(address: number, slave: Slave | undefined) {
  if (!slave) return [address, ...Array.from({ length: 17 }, () => 0)];
  const { state } = slave.unit;
  const valueOf = (name: keyof typeof positions) => state[positions[name]]!;
  return [
    address,
    Number(isBig(state)),
    slave.online,
    valueOf('volts'),
    valueOf('amperes'),
    valueOf('watts') / (isBig(state) ? 10 : 100),
    valueOf('PROTECT'),
    valueOf('standby') ? 2 : valueOf('output'),
    valueOf('mode'),
    valueOf('input'),
    valueOf('fahrenheit'),
    valueOf('inside'),
    valueOf('probe'),
    Math.floor(valueOf('ampereHours') / 10),
    Math.floor(valueOf('wattHours') / 10),
    valueOf('hours') * 60 + valueOf('minutes'),
    valueOf('V-SET'),
    valueOf('I-SET'),
  ];
}

export function createSlaveBus(device: Device, slaveSeeds: SlaveSeed[]) {
  const wiredSlaves = new Map<number, Slave>();
  const listedAddresses = new Set<number>();
  let homeAddress = slaveSeeds[0]?.address ?? 0;

  function addSlave({ address, state, ohms = 8, online = 1 }: SlaveSeed) {
    const unit = createSupply(device, { ...state, [positions.SlaveAdd]: address });
    unit.createControls(() => {}).load(ohms);
    wiredSlaves.set(address, { unit, online });
  }
  for (const start of slaveSeeds) {
    addSlave(start);
    if (start.isListed !== false) listedAddresses.add(start.address);
  }

  const getListedAddresses = () => [...listedAddresses].sort((a, b) => a - b);
  const findOnlineSlave = (address: unknown) => {
    const slave = listedAddresses.has(address as number) ? wiredSlaves.get(address as number) : undefined;
    return slave?.online ? slave : undefined;
  };

  return {
    wiredSlaves,
    /** The supplies that answer to this address, in the list's order. */
    findSupplies: (address: unknown) =>
      (address === ALL_SLAVES ? getListedAddresses() : [address]).flatMap(one => findOnlineSlave(one)?.unit ?? []),
    getHomeAddress: () => homeAddress,
    createListReport: () => ({
      method: 'devlist',
      param: getListedAddresses().map(address => createRow(address, findOnlineSlave(address))),
      home_addr: homeAddress,
      rate: 9600,
    }),
    /** By method, each with the elements of its `param`. */
    edits: {
      listadd(address) {
        if (isAddress(address)) listedAddresses.add(address);
      },
      listdel(address) {
        if (listedAddresses.delete(address) && homeAddress === address) homeAddress = getListedAddresses()[0] ?? 0;
      },
      listhome(address) {
        if (listedAddresses.has(address)) homeAddress = address;
      },
      listmodify(from, to) {
        const slave = findOnlineSlave(from);
        // Two supplies under one address would talk over each other.
        if (!listedAddresses.has(from) || !isAddress(to) || listedAddresses.has(to) || (slave && wiredSlaves.has(to)))
          return;
        listedAddresses.delete(from);
        listedAddresses.add(to);
        if (homeAddress === from) homeAddress = to;
        if (!slave) return;
        wiredSlaves.delete(from);
        wiredSlaves.set(to, slave);
        slave.unit.state[positions.SlaveAdd] = to;
      },
    } satisfies Record<string, (...param: number[]) => void>,
    fillUpTo(count: number) {
      for (let address = 1; address <= LAST_ADDRESS && listedAddresses.size < count; address++) {
        if (!wiredSlaves.has(address))
          addSlave({ address, state: { [positions['V-SET']]: 300 + (address % 19) * 50 } });
        listedAddresses.add(address);
      }
    },
  };
}
