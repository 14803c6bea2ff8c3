/** A second-generation power supply. The messages are the same over the broker, Bluetooth and the LAN. */
import type { Device, BehaviourFactory, CommandHandler } from '../device.mts';
import { createDeviceUploadFrequencyHandlers } from '../parts/uploadFrequency.mts';
import type { StoredPrograms } from '../programs/store.mts';
import { createSupplyPrograms } from '../programs/supplyPrograms.mts';
import { createSupplyBus, type BusSettings } from './bus.mts';
import { createDisplayHandlers } from './display.mts';
import { positions, isInteger } from './registers.mts';
import { createSupply, type SupplySeed, type Supply } from './supply.mts';

interface PowerSupplySeed extends SupplySeed {
  /** The supply's address on the bus of a master. Messages that contain another address are ignored. */
  address?: number | null;
  /** The number of values in a status report. Older firmware reports fewer values. */
  statusLength?: number;
  programs?: StoredPrograms;
}

/**
 * Creates the handler for messages about data groups, which have no `method`. A message with `param` writes a group. A
 * message without `param` only reads the group.
 */
export const createDataGroupHandlers = (device: Device, { groups }: Supply): Record<string, CommandHandler> => ({
  ''({ ground: groupNumber, param }) {
    let hasSucceeded = true;
    if (param !== undefined) hasSucceeded = groups.writeGroup(groupNumber, param);
    const group = groups.readGroup(groupNumber);
    if (group) device.reply({ method: 'gp_return', param: group, status: hasSucceeded ? 1 : 0 });
  },
});

export const createPowerSupply =
  ({
    state: initialState,
    address = null,
    statusLength,
    programs: storedPrograms,
  }: PowerSupplySeed = {}): BehaviourFactory =>
  device => {
    const supply = createSupply(device, address ? { ...initialState, SlaveAdd: address } : initialState);
    const bus = createSupplyBus(device, supply);
    const createReport = () => ({
      MAC: device.mac,
      method: 'pw_return',
      param: supply.state.slice(0, statusLength),
      ERR: bus.getError(),
    });
    const reportStatus = () => device.sendRawReport('PROWT', createReport());
    const isPowered = () => !supply.state[positions.standby];
    const programs = createSupplyPrograms(
      device,
      { isPowered, setOutput: supply.applyProgramStep, reportChange: reportStatus },
      storedPrograms,
    );
    const stopProgramsInStandbyAndReport = () => {
      if (!isPowered()) programs.stop();
      reportStatus();
    };
    const createBusSettingHandler =
      (name: keyof BusSettings): CommandHandler =>
      ({ param }) => {
        if (!isInteger(param)) return;
        bus.moduleSettings[name] = param;
        supply.state[positions[name]] = param;
        reportStatus();
      };

    const methods: Record<string, CommandHandler> = {
      find: reportStatus,
      ...createDeviceUploadFrequencyHandlers(device, reportStatus),
      AutoRsp: () =>
        device.reportEverySecond(() => {
          bus.updateReadings();
          return createReport();
        }),
      BaudRate: createBusSettingHandler('BaudRate'),
      SlaveAdd: createBusSettingHandler('SlaveAdd'),
      ...createDisplayHandlers(device, supply.state),
      ...programs.handlers,
      ...bus.requireWorkingBus(supply.createCommandHandlers(stopProgramsInStandbyAndReport), reportStatus),
      ...bus.requireWorkingBus({ ...supply.chargingHandlers, ...createDataGroupHandlers(device, supply) }),
    };
    const addressedHandlers: Record<string, CommandHandler> = {};
    for (const [method, handler] of Object.entries(methods))
      addressedHandlers[method] = message => {
        const isForThisSupply = message['add'] === undefined || message['add'] === address;
        if (isForThisSupply) handler(message);
      };
    return {
      reportStatus,
      // The handshake only establishes the connection. The app then requests reports with "AutoRsp".
      onLanHandshake() {},
      controllerFirmware: { state: supply.state, modelPosition: positions.model, upgradeStages: 'current' },
      controls: { ...bus.controls, ...programs.controls },
      handlers: { PowerRefresh: reportStatus, APPWT: addressedHandlers },
    };
  };
