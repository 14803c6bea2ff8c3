/** The second generation of power supplies: the same texts over the broker, Bluetooth and the local network. */
import type { Device, Family, Reaction } from '../device.mts';
import { ownFrequency } from '../parts/uploadFrequency.mts';
import type { Programs } from '../programs/store.mts';
import { supplyPrograms } from '../programs/supplyPrograms.mts';
import { bus, type BusSettings } from './bus.mts';
import { front } from './front.mts';
import { at, isWhole } from './registers.mts';
import { supply, type Start, type Supply } from './supply.mts';

interface Second extends Start {
  /** It stands behind a master unit, and only hears what is meant for its place there, or names no place. */
  address?: number | null;
  /** An older firmware's array ends early. */
  length?: number;
  programs?: Programs;
}

/** The texts about data groups have no method: one with a list writes, one without reads. */
export const groupTexts = (device: Device, { groups }: Supply): Record<string, Reaction> => ({
  ''({ ground, param }) {
    const status = param === undefined || groups.write(ground, param) ? 1 : 0;
    if (groups.read(ground)) device.answer({ method: 'gp_return', param: groups.read(ground), status });
  },
});

export const powerSupply =
  ({ state: start, address = null, length, programs: held }: Second = {}): Family =>
  device => {
    const unit = supply(device, address ? { ...start, [at.SlaveAdd]: address } : start);
    const wire = bus(device, unit);
    const report = () => ({
      MAC: device.mac,
      method: 'pw_return',
      param: unit.state.slice(0, length),
      ERR: wire.error(),
    });
    const status = () => device.sayBare('PROWT', report());
    const powered = () => !unit.state[at.standby];
    const programs = supplyPrograms(device, { powered, set: unit.drive, changed: status }, held);
    const obeyed = () => {
      if (!powered()) programs.stop();
      status();
    };
    const moduleSetting =
      (name: keyof BusSettings): Reaction =>
      ({ param }) => {
        if (!isWhole(param)) return;
        unit.state[at[name]] = wire.module[name] = param;
        status();
      };

    const methods: Record<string, Reaction> = {
      find: status,
      ...ownFrequency(device, status),
      AutoRsp: () =>
        device.keepTelling(() => {
          wire.poll();
          return report();
        }),
      BaudRate: moduleSetting('BaudRate'),
      SlaveAdd: moduleSetting('SlaveAdd'),
      ...front(device, unit.state),
      ...programs.hears,
      ...wire.across(unit.commands(obeyed), status),
      ...wire.across({ ...unit.charging, ...groupTexts(device, unit) }),
    };
    const meant = Object.entries(methods).map(([method, react]): [string, Reaction] => [
      method,
      heard => (heard['add'] === undefined || heard['add'] === address) && react(heard),
    ]);
    return {
      status,
      // The handshake only opens the way; "AutoRsp" asks for the reports.
      greeted() {},
      chip: { state: unit.state, model: 32, numbering: 'current' },
      controls: { ...wire.controls, ...programs.controls },
      hears: { PowerRefresh: status, APPWT: Object.fromEntries(meant) },
    };
  };
