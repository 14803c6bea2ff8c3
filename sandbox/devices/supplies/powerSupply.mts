/** The second generation of power supplies: the same texts over the broker, Bluetooth and the local network. */
import type { Device, BehaviourFactory, CommandHandler } from '../device.mts';
import { ownFrequencyHandlers } from '../parts/uploadFrequency.mts';
import type { StoredPrograms } from '../programs/store.mts';
import { createSupplyPrograms } from '../programs/supplyPrograms.mts';
import { createBus, type BusSettings } from './bus.mts';
import { createDisplayHandlers } from './display.mts';
import { positions, isWhole } from './registers.mts';
import { createSupply, type SupplySeed, type Supply } from './supply.mts';

interface PowerSupplySeed extends SupplySeed {
  /** It stands behind a master unit, and only hears what is meant for its place there, or names no place. */
  address?: number | null;
  /** An older firmware's array ends early. */
  length?: number;
  programs?: StoredPrograms;
}

/** The texts about data groups have no method: one with a list writes, one without reads. */
export const createGroupHandlers = (device: Device, { groups }: Supply): Record<string, CommandHandler> => ({
  ''({ ground, param }) {
    const status = param === undefined || groups.writeGroup(ground, param) ? 1 : 0;
    if (groups.readGroup(ground)) device.reply({ method: 'gp_return', param: groups.readGroup(ground), status });
  },
});

export const createPowerSupply =
  ({ state: start, address = null, length, programs: storedPrograms }: PowerSupplySeed = {}): BehaviourFactory =>
  device => {
    const supply = createSupply(device, address ? { ...start, [positions.SlaveAdd]: address } : start);
    const bus = createBus(device, supply);
    const createReport = () => ({
      MAC: device.mac,
      method: 'pw_return',
      param: supply.state.slice(0, length),
      ERR: bus.getError(),
    });
    const reportStatus = () => device.sendUnnamedReport('PROWT', createReport());
    const isPowered = () => !supply.state[positions.standby];
    const programs = createSupplyPrograms(
      device,
      { isPowered, setOutput: supply.applyProgramStep, reportChange: reportStatus },
      storedPrograms,
    );
    const onCommandDone = () => {
      if (!isPowered()) programs.stop();
      reportStatus();
    };
    const createBusSettingHandler =
      (name: keyof BusSettings): CommandHandler =>
      ({ param }) => {
        if (!isWhole(param)) return;
        supply.state[positions[name]] = bus.moduleSettings[name] = param;
        reportStatus();
      };

    const methods: Record<string, CommandHandler> = {
      find: reportStatus,
      ...ownFrequencyHandlers(device, reportStatus),
      AutoRsp: () =>
        device.repeatReport(() => {
          bus.updateReadings();
          return createReport();
        }),
      BaudRate: createBusSettingHandler('BaudRate'),
      SlaveAdd: createBusSettingHandler('SlaveAdd'),
      ...createDisplayHandlers(device, supply.state),
      ...programs.handlers,
      ...bus.limitToWorkingBus(supply.createCommandHandlers(onCommandDone), reportStatus),
      ...bus.limitToWorkingBus({ ...supply.charging, ...createGroupHandlers(device, supply) }),
    };
    const addressedHandlers = Object.entries(methods).map(([method, handler]): [string, CommandHandler] => [
      method,
      message => (message['add'] === undefined || message['add'] === address) && handler(message),
    ]);
    return {
      reportStatus,
      // The handshake only opens the way; "AutoRsp" asks for the reports.
      onLanHandshake() {},
      chip: { state: supply.state, model: 32, numbering: 'current' },
      controls: { ...bus.controls, ...programs.controls },
      handlers: { PowerRefresh: reportStatus, APPWT: Object.fromEntries(addressedHandlers) },
    };
  };
