/**
 * A first-generation power supply. It uses a separate topic for each kind of message. Over the LAN, it only sends
 * reports.
 */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { createModuleUploadFrequencyHandlers } from '../parts/uploadFrequency.mts';
import { createSupplyBus, type BusSettings } from './bus.mts';
import { isInteger, positions } from './registers.mts';
import { createSupply, type SupplySeed } from './supply.mts';

interface ClassicSeed extends SupplySeed {
  /**
   * The bus settings of the Wi-Fi module that differ from those of the supply. With such settings, the bus doesn't
   * work.
   */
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
    // `UTC` is the position of the time zone in the app's list of time zones.
    Object.assign(settings, bus.moduleSettings, { UTC: 27 });
    if (city !== false) settings['city'] = ['深圳', 'Shenzhen'];

    const createReport = () => ({ MAC: device.mac, param: supply.state.slice(0, 35), ERR: bus.getError() });
    // The supply must not report during an upgrade, because the app would treat the report as the end of the upgrade.
    const reportStatus = () => {
      if (!device.isUpgrading) device.sendRawReport('PowerRead', createReport());
    };
    /** Reports the values of a data group, and whether the command has succeeded. */
    const reportGroup = (number: unknown, hasSucceeded: boolean) => {
      const param = supply.groups.readGroup(number);
      if (param) device.sendReport('PowerGDReturn', { param, status: hasSucceeded ? 1 : 0 });
    };
    const setBusSettingsAndReport: CommandHandler = ({ BaudRate, SlaveAdd }) => {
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
      controllerFirmware: { state: supply.state, modelPosition: positions.model, upgradeStages: 'older' },
      controls: bus.controls,
      handlers: {
        PowerRefresh: reportStatus,
        PowerWrite: bus.requireWorkingBus(supply.createCommandHandlers(reportStatus), reportStatus),
        wifimodulewrite: {
          wr: setBusSettingsAndReport,
          ...createModuleUploadFrequencyHandlers(device),
          ...(city === false && { city: reportSettings }),
        },
        ...bus.requireWorkingBus({
          PowerGDRead: ({ ground }) => reportGroup(ground, true),
          PowerGDWrite: ({ ground, param }) => reportGroup(ground, supply.groups.writeGroup(ground, param)),
        }),
      },
    };
  };
