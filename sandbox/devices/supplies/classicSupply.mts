/** The first generation of power supplies: a topic for each kind of text, and only reports on the local network. */
import type { Family, Reaction } from '../device.mts';
import { moduleFrequency } from '../parts/uploadFrequency.mts';
import { bus, type BusSettings } from './bus.mts';
import { isWhole } from './registers.mts';
import { supply, type Start } from './supply.mts';

interface Classic extends Start {
  /** The module starts with these, which are not the supply's own. */
  wrong?: Partial<BusSettings>;
  /** An early module knows no city. */
  city?: false;
}

export const classicSupply =
  ({ state: start, wrong, city }: Classic = {}): Family =>
  device => {
    const unit = supply(device, start);
    const wire = bus(device, unit, wrong);
    const { settings, tell } = device.wifi;
    // Its time zone is a row of the app's table.
    Object.assign(settings, wire.module, { UTC: 27 }, city ?? { city: ['深圳', 'Shenzhen'] });

    const report = () => ({ MAC: device.mac, param: unit.state.slice(0, 35), ERR: wire.error() });
    // The app takes the first report after "update" for the end of the upgrade.
    const status = () => device.loading || device.sayBare('PowerRead', report());
    const group = (number: unknown, done: boolean) => {
      const param = unit.groups.read(number);
      if (param) device.say('PowerGDReturn', { param, status: done ? 1 : 0 });
    };
    const wr: Reaction = ({ BaudRate, SlaveAdd }) => {
      if (isWhole(BaudRate) && isWhole(SlaveAdd))
        Object.assign(settings, Object.assign(wire.module, { BaudRate, SlaveAdd }));
      tell();
      status();
    };

    return {
      status,
      greeted: () =>
        device.keepTelling(() => {
          wire.poll();
          return device.loading ? undefined : report();
        }),
      chip: { state: unit.state, model: 32, numbering: 'older' },
      controls: wire.controls,
      hears: {
        PowerRefresh: status,
        PowerWrite: wire.across(unit.commands(status), status),
        wifimodulewrite: { wr, ...moduleFrequency(device), ...(city === false && { city: tell }) },
        ...wire.across({
          PowerGDRead: ({ ground }) => group(ground, true),
          PowerGDWrite: ({ ground, param }) => group(ground, unit.groups.write(ground, param)),
        }),
      },
    };
  };
