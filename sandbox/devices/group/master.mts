/**
 * The master of several power supplies (slaves) on a bus. It has no output itself. It reports a list of its slaves, and
 * forwards commands to them. The user can choose one of them as the home slave: the app's device list and the master's
 * own display show the readings of this slave.
 */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { actions, causes } from '../parts/switchLog.mts';
import type { StoredPrograms } from '../programs/store.mts';
import { createSupplyPrograms } from '../programs/supplyPrograms.mts';
import { createDisplayHandlers } from '../supplies/display.mts';
import { createDataGroupHandlers } from '../supplies/powerSupply.mts';
import { positions, isBigModel, isInteger, areIntegers } from '../supplies/registers.mts';
import type { Supply } from '../supplies/supply.mts';
import { ALL_SLAVES, createSlaveBus, type SlaveSeed } from './slaves.mts';

/**
 * Group commands apply to one slave, or to all slaves at once. The group commands in this list run an ordinary power
 * supply command on each of these slaves. The key is the method of the group command, and the value is the ordinary
 * command.
 */
const supplyCommands = {
  listsw: 'ONOFF',
  listcv: 'V-SET',
  listcc: 'I-SET',
  listcall: 'EXTRACT-M',
  BUZZER: 'BUZZER',
  LOCK: 'LOCK',
  'S-INI': 'S-INI',
  'S-LVP': 'S-LVP',
  'S-OVP': 'S-OVP',
  'S-OCP': 'S-OCP',
  'S-OPP': 'S-OPP',
  'S-OHP_H': 'S-OHP_H',
  'S-OAH': 'S-OAH',
  'S-OWH': 'S-OWH',
  'S-OTP': 'S-OTP',
  'S-ETP': 'S-ETP',
};
/**
 * The commands that the group command "listclear" runs on each addressed supply. The key is the value in the group
 * command.
 */
const clearCommands: Record<number, string> = { 1: 'PROTECT', 2: 'clearTime', 3: 'clearAh', 4: 'clearWh' };

/**
 * The group commands, by method. Each function applies the command to one supply. The `param` of a group command
 * contains the address of the supplies and a value.
 */
const groupCommands: Record<string, (supply: Supply, value: number) => void> = {
  listclear(supply, counter) {
    const command = clearCommands[counter];
    if (command) supply.runCommand(command, 0);
  },
  'mppt-sw': (supply, on) => supply.setMpptEnabled(on === 1),
};
for (const [method, command] of Object.entries(supplyCommands))
  groupCommands[method] = (supply, value) => supply.runCommand(command, value);

/** Slaves with different models, units and states, so that the app's list shows all variants. */
export const mixedRack: SlaveSeed[] = [
  { address: 1 },
  { address: 2, state: { model: 24577, 'V-SET': 4800 }, ohms: 12 },
  { address: 3, state: { fahrenheit: 1, probe: 802, 'V-SET': 500 }, ohms: 4 },
  { address: 5, online: 0 },
  { address: 7, state: { 'V-SET': 2400, 'I-SET': 1500 }, ohms: 10 },
  { address: 12, state: { 'V-SET': 900 }, online: 2 },
  { address: 20, state: { 'V-SET': 330 }, isListed: false },
];

const getStepsPerAmpere = ({ state }: Supply) => (isBigModel(state) ? 100 : 1000);

/**
 * Converts the values of a program step from the units of one supply to the units of another supply. The unit of the
 * current depends on the supply's model.
 */
function convertStepValues([voltage, current]: number[], from: Supply, to: Supply) {
  return [voltage!, (current! * getStepsPerAmpere(to)) / getStepsPerAmpere(from)];
}

export const createMaster =
  (slaveSeeds: SlaveSeed[], storedPrograms?: StoredPrograms): BehaviourFactory =>
  device => {
    const bus = createSlaveBus(device, slaveSeeds);
    const firstSupply = bus.connectedSlaves.get(slaveSeeds[0]!.address)!.supply;
    /**
     * The address of the slave whose screen is open in the app. The master regularly reports the status of this slave.
     */
    let openedAddress: number | undefined;
    /** Whether the master sends the list of its slaves only as a reply to "devlist". */
    let sendsListOnRequest = false;

    const createSupplyReport = (supply: Supply) => ({
      MAC: device.mac,
      method: 'pw_return',
      param: supply.state,
      ERR: 0,
    });
    /** Reports the status of the slave with this address. Without an address, reports nothing. */
    const reportSlave = (address: number | undefined) => {
      for (const supply of bus.findSupplies(address)) device.sendRawReport('PROWT', createSupplyReport(supply));
    };
    /** Reports the status of the home slave. The app's device list shows the readings of this slave. */
    const reportHomeSlave = () => reportSlave(bus.getHomeAddress());
    const updateAllSlaves = () => {
      for (const supply of bus.findSupplies(ALL_SLAVES)) supply.updateOutputAndReadings();
    };
    function reportListAndOpenedSlave() {
      if (!sendsListOnRequest) device.sendRawReport('PROWT', bus.createListReport());
      reportSlave(openedAddress);
    }
    device.environment.runEvery(4000, () => {
      updateAllSlaves();
      reportListAndOpenedSlave();
      // While the master doesn't send the list regularly, the app only notices changes on the bus by this report.
      if (sendsListOnRequest && openedAddress === undefined) reportHomeSlave();
    });

    // Programs apply to all slaves. The currents in a program are in the unit of the first slave, and are converted for
    // the other slaves.
    const programs = createSupplyPrograms(
      device,
      {
        isPowered: () => true,
        reportChange: reportListAndOpenedSlave,
        setOutput(on, values) {
          const supplies = bus.findSupplies(ALL_SLAVES);
          for (const supply of supplies) {
            const convertedValues = values && convertStepValues(values, supplies[0]!, supply);
            supply.applyProgramStep(on, convertedValues);
          }
        },
      },
      storedPrograms,
    );

    /** Creates the handlers of the messages for a single slave. */
    const createSupplyHandlers = (supply: Supply, onDone: () => void): Record<string, CommandHandler> => ({
      find: onDone,
      ...supply.createCommandHandlers(onDone),
      ...supply.chargingHandlers,
      ...createDataGroupHandlers(device, supply),
      // A single slave can't change its baud rate, because all supplies on the bus have the same one. So only reply
      // with the unchanged status.
      BaudRate: onDone,
      SlaveAdd({ param }) {
        const from = supply.state[positions.SlaveAdd]!;
        if (isInteger(param)) bus.editCommands.listmodify(from, param);
        if (openedAddress === from) openedAddress = supply.state[positions.SlaveAdd];
        onDone();
      },
    });
    /** Returns the address of the slave that should get a message. `add` is the address in the message. */
    const findTargetAddress = (add: unknown) => {
      // The app's device list sends null. It means the home slave, whose readings the list shows.
      if (add === null) return bus.getHomeAddress();
      // The subpages of a slave's screen send no address. They mean the slave whose screen is open.
      return add ?? openedAddress ?? bus.getHomeAddress();
    };
    const forwardToSlave: CommandHandler = message => {
      const { add, method = '' } = message;
      // Only group commands can be for all slaves.
      if (add === ALL_SLAVES) return;
      if (isInteger(add)) openedAddress = add;
      const [supply] = bus.findSupplies(findTargetAddress(add));
      if (!supply) return;
      const supplyHandlers = createSupplyHandlers(supply, () => {
        reportListAndOpenedSlave();
        if (add === null) reportHomeSlave();
      });
      supplyHandlers[String(method)]!(message);
    };
    const handlers: Record<string, CommandHandler> = {};
    /** The methods of all messages for a single slave. */
    const singleSlaveMethods = Object.keys(createSupplyHandlers(firstSupply, reportListAndOpenedSlave));
    for (const method of singleSlaveMethods) handlers[method] = forwardToSlave;

    for (const [method, applyCommand] of Object.entries(groupCommands))
      handlers[method] = message => {
        const { param } = message;
        if (!Array.isArray(param)) {
          // Some methods exist for a group and for a single slave. Only the group command has an array as `param`.
          if (singleSlaveMethods.includes(method)) forwardToSlave(message);
          return;
        }
        if (!areIntegers(param) || param.length !== 2) return;
        const [address, value] = param as [number, number];
        for (const supply of bus.findSupplies(address)) applyCommand(supply, value);
        // In the app, the master's operation log only shows entries with the address `ALL_SLAVES`.
        if (method === 'listsw' && address === ALL_SLAVES)
          device.switchLog.addEntry(actions.output[value ? 1 : 0], causes.app, { add: ALL_SLAVES });
        reportListAndOpenedSlave();
      };

    for (const [method, editList] of Object.entries(bus.editCommands))
      handlers[method] = ({ param }) => {
        // The command must contain as many numbers as its function has arguments.
        if (!areIntegers(param) || param.length !== editList.length) return;
        editList(param[0]!, param[1]!);
        reportListAndOpenedSlave();
      };

    const replyWithDataGroup: CommandHandler = ({ add, ground }) => {
      const [supply] = bus.findSupplies(add);
      const param = supply?.groups.readGroup(ground);
      if (param) device.reply({ method: 'gp_return', param });
    };

    return {
      reportStatus() {
        reportListAndOpenedSlave();
        if (openedAddress === undefined) reportHomeSlave();
      },
      // The handshake only establishes the connection. The app then requests reports with "AutoRsp".
      onLanHandshake() {},
      controllerFirmware: { state: firstSupply.state, modelPosition: positions.model, upgradeStages: 'current' },
      handlers: {
        PowerRefresh: () => reportSlave(openedAddress ?? bus.getHomeAddress()),
        APPWT: {
          ...handlers,
          ...createDisplayHandlers(device),
          ...programs.handlers,
          devlist() {
            openedAddress = undefined;
            device.reply(bus.createListReport());
          },
          // In the app, the list of slaves stays open behind the screen of a slave, and both screens use the same
          // connection. So the master reports both the list and the opened slave.
          AutoRsp({ add }) {
            if (isInteger(add) && add !== ALL_SLAVES) openedAddress = add;
            device.reportEverySecond(() => {
              updateAllSlaves();
              for (const supply of bus.findSupplies(openedAddress)) device.reply(createSupplyReport(supply));
              return bus.createListReport();
            });
          },
          gp_find: replyWithDataGroup,
          gp_write(message) {
            for (const supply of bus.findSupplies(message['add']))
              supply.groups.writeGroup(message['ground'], message['param']);
            replyWithDataGroup(message);
          },
        },
      },
      controls: {
        ...programs.controls,
        sendsListOnRequest(isOn: boolean) {
          sendsListOnRequest = isOn;
        },
        slaves(count: number) {
          bus.addSlavesUpTo(count);
          reportListAndOpenedSlave();
        },
        slave(changes: { address: number; online?: number; registers?: Record<string, unknown>; load?: number }) {
          const { address, online, registers, load } = changes;
          const slave = bus.connectedSlaves.get(address);
          if (!slave) throw new Error(`no supply has the address ${address}`);
          if (online !== undefined) slave.online = online;
          if (registers) slave.supply.setRegisters(registers);
          if (load !== undefined) slave.supply.setLoad(load);
          reportListAndOpenedSlave();
        },
      },
    };
  };
