/** The first generation of power supplies: a topic for each kind of text, and only reports on the local network. */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { moduleFrequencyHandlers } from '../parts/uploadFrequency.mts';
import { createBus, type BusSettings } from './bus.mts';
import { isWhole } from './registers.mts';
import { createSupply, type SupplySeed } from './supply.mts';

interface ClassicSeed extends SupplySeed {
  /** The module starts with these, which are not the supply's own. */
  wrongBusSettings?: Partial<BusSettings>;
  /** An early module knows no city. */
  city?: false;
}

export const createClassicSupply =
  ({ state: start, wrongBusSettings, city }: ClassicSeed = {}): BehaviourFactory =>
  device => {
    const supply = createSupply(device, start);
    const bus = createBus(device, supply, wrongBusSettings);
    const { settings, reportSettings } = device.wifiModule;
    // Its time zone is a row of the app's table.
    Object.assign(settings, bus.moduleSettings, { UTC: 27 }, city ?? { city: ['深圳', 'Shenzhen'] });

    const createReport = () => ({ MAC: device.mac, param: supply.state.slice(0, 35), ERR: bus.getError() });
    // The app takes the first report after "update" for the end of the upgrade.
    const reportStatus = () => device.isUpgrading || device.sendUnnamedReport('PowerRead', createReport());
    const reportGroup = (number: unknown, isDone: boolean) => {
      const param = supply.groups.readGroup(number);
      if (param) device.sendReport('PowerGDReturn', { param, status: isDone ? 1 : 0 });
    };
    const wr: CommandHandler = ({ BaudRate, SlaveAdd }) => {
      if (isWhole(BaudRate) && isWhole(SlaveAdd))
        Object.assign(settings, Object.assign(bus.moduleSettings, { BaudRate, SlaveAdd }));
      reportSettings();
      reportStatus();
    };

    return {
      reportStatus,
      onLanHandshake: () =>
        device.repeatReport(() => {
          bus.updateReadings();
          return device.isUpgrading ? undefined : createReport();
        }),
      chip: { state: supply.state, model: 32, numbering: 'older' },
      controls: bus.controls,
      handlers: {
        PowerRefresh: reportStatus,
        PowerWrite: bus.limitToWorkingBus(supply.createCommandHandlers(reportStatus), reportStatus),
        wifimodulewrite: { wr, ...moduleFrequencyHandlers(device), ...(city === false && { city: reportSettings }) },
        ...bus.limitToWorkingBus({
          PowerGDRead: ({ ground }) => reportGroup(ground, true),
          PowerGDWrite: ({ ground, param }) => reportGroup(ground, supply.groups.writeGroup(ground, param)),
        }),
      },
    };
  };
