/** The bus behind a master: the supplies that are wired to it, and the addresses that the master asks for. */
import type { Device } from '../device.mts';
import { at, isBig, isWhole } from '../supplies/registers.mts';
import { supply, type Start, type Supply } from '../supplies/supply.mts';

export const ALL = 255;
const LAST = 247;

export interface SlaveStart extends Start {
  address: number;
  ohms?: number;
  /** The online flag of its row; with 0 it does not answer. */
  online?: number;
  /** It is wired, but the master has yet to be told of it. */
  listed?: false;
}

export interface Slave {
  unit: Supply;
  online: number;
}

const isAddress = (value: unknown): value is number => isWhole(value) && value >= 1 && value <= LAST;

function row(address: number, slave: Slave | undefined) {
  if (!slave) return [address, ...Array.from({ length: 17 }, () => 0)];
  const { state } = slave.unit;
  const of = (name: keyof typeof at) => state[at[name]]!;
  return [
    address,
    Number(isBig(state)),
    slave.online,
    of('volts'),
    of('amperes'),
    of('watts') / (isBig(state) ? 10 : 100),
    of('PROTECT'),
    of('standby') ? 2 : of('output'),
    of('mode'),
    of('input'),
    of('fahrenheit'),
    of('inside'),
    of('probe'),
    Math.floor(of('ampereHours') / 10),
    Math.floor(of('wattHours') / 10),
    of('hours') * 60 + of('minutes'),
    of('V-SET'),
    of('I-SET'),
  ];
}

export function slaves(device: Device, starts: SlaveStart[]) {
  const wired = new Map<number, Slave>();
  const listed = new Set<number>();
  let home = starts[0]?.address ?? 0;

  function wire({ address, state, ohms = 8, online = 1 }: SlaveStart) {
    const unit = supply(device, { ...state, [at.SlaveAdd]: address });
    unit.controls(() => {}).load(ohms);
    wired.set(address, { unit, online });
  }
  for (const start of starts) {
    wire(start);
    if (start.listed !== false) listed.add(start.address);
  }

  const addresses = () => [...listed].sort((a, b) => a - b);
  const answering = (address: unknown) => {
    const slave = listed.has(address as number) ? wired.get(address as number) : undefined;
    return slave?.online ? slave : undefined;
  };

  return {
    wired,
    /** The supplies that answer to this address, in the list's order. */
    reach: (address: unknown) => (address === ALL ? addresses() : [address]).flatMap(one => answering(one)?.unit ?? []),
    home: () => home,
    list: () => ({
      method: 'devlist',
      param: addresses().map(address => row(address, answering(address))),
      home_addr: home,
      rate: 9600,
    }),
    /** By method, each with the elements of its `param`. */
    edits: {
      listadd(address) {
        if (isAddress(address)) listed.add(address);
      },
      listdel(address) {
        if (listed.delete(address) && home === address) home = addresses()[0] ?? 0;
      },
      listhome(address) {
        if (listed.has(address)) home = address;
      },
      listmodify(from, to) {
        const slave = answering(from);
        // Two supplies under one address would talk over each other.
        if (!listed.has(from) || !isAddress(to) || listed.has(to) || (slave && wired.has(to))) return;
        listed.delete(from);
        listed.add(to);
        if (home === from) home = to;
        if (!slave) return;
        wired.delete(from);
        wired.set(to, slave);
        slave.unit.state[at.SlaveAdd] = to;
      },
    } satisfies Record<string, (...param: number[]) => void>,
    fill(count: number) {
      for (let address = 1; address <= LAST && listed.size < count; address++) {
        if (!wired.has(address)) wire({ address, state: { [at['V-SET']]: 300 + (address % 19) * 50 } });
        listed.add(address);
      }
    },
  };
}
