/** A first-generation power supply. It has a topic for each kind of message. Over the LAN, it only sends reports. */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { createModuleFrequencyHandlers } from '../parts/uploadFrequency.mts';
import { createSupplyBus, type BusSettings } from './bus.mts';
import { isInteger } from './registers.mts';
import { createSupply, type SupplySeed } from './supply.mts';

interface ClassicSeed extends SupplySeed {
  /** The module's settings that differ from the supply's at the beginning. */
  wrongBusSettings?: Partial<BusSettings>;
  /** False for an old Wi-Fi module, which doesn't store a city. */
  city?: false;
}

export const createClassicSupply =
  ({ state: initialState, wrongBusSettings, city }: ClassicSeed = {}): BehaviourFactory =>
  device => {
    const supply = createSupply(device, initialState);
    const bus = createSupplyBus(device, supply, wrongBusSettings);
    const { settings, reportSettings } = device.wifiModule;
    // The time zone is a position in the app's list of time zones.
    Object.assign(settings, bus.moduleSettings, { UTC: 27 });
    if (city !== false) settings['city'] = ['深圳', 'Shenzhen'];

    const createReport = () => ({ MAC: device.mac, param: supply.state.slice(0, 35), ERR: bus.getError() });
    // The supply must not report during an upgrade, because the app takes the next report for the end of the upgrade.
    const reportStatus = () => {
      if (!device.isUpgrading) device.sendRawReport('PowerRead', createReport());
    };
    const reportGroup = (number: unknown, hasSucceeded: boolean) => {
      const param = supply.groups.readGroup(number);
      if (param) device.sendReport('PowerGDReturn', { param, status: hasSucceeded ? 1 : 0 });
    };
    const wr: CommandHandler = ({ BaudRate, SlaveAdd }) => {
      if (isInteger(BaudRate) && isInteger(SlaveAdd)) {
        Object.assign(bus.moduleSettings, { BaudRate, SlaveAdd });
        Object.assign(settings, bus.moduleSettings);
      }
      reportSettings();
      reportStatus();
    };

    return {
      reportStatus,
      onLanHandshake: () =>
        device.reportEverySecond(() => {
          bus.updateReadings();
          return device.isUpgrading ? undefined : createReport();
        }),
      chip: { state: supply.state, modelPosition: 32, upgradeStages: 'older' },
      controls: bus.controls,
      handlers: {
        PowerRefresh: reportStatus,
        PowerWrite: bus.requireWorkingBus(supply.createCommandHandlers(reportStatus), reportStatus),
        wifimodulewrite: {
          wr,
          ...createModuleFrequencyHandlers(device),
          ...(city === false && { city: reportSettings }),
        },
        ...bus.requireWorkingBus({
          PowerGDRead: ({ ground }) => reportGroup(ground, true),
          PowerGDWrite: ({ ground, param }) => reportGroup(ground, supply.groups.writeGroup(ground, param)),
        }),
      },
    };
  };
