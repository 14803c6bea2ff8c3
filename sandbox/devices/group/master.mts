/** The master of a bus of supplies. It has no output of its own: it lists its slaves and hands commands on to them. */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { actions, causes } from '../parts/switchLog.mts';
import type { StoredPrograms } from '../programs/store.mts';
import { createSupplyPrograms } from '../programs/supplyPrograms.mts';
import { createDisplayHandlers } from '../supplies/display.mts';
import { createGroupHandlers } from '../supplies/powerSupply.mts';
import { positions, isBig, isWhole, areWhole } from '../supplies/registers.mts';
import type { Supply } from '../supplies/supply.mts';
import { ALL_SLAVES, createSlaveBus, type SlaveSeed } from './slaves.mts';

const sameNameCommands = 'BUZZER LOCK S-INI S-LVP S-OVP S-OCP S-OPP S-OHP_H S-OAH S-OWH S-OTP S-ETP'.split(' ');
const renamedCommands = { listsw: 'ONOFF', listcv: 'V-SET', listcc: 'I-SET', listcall: 'EXTRACT-M' };
const clearCommands: Record<number, string> = { 1: 'PROTECT', 2: 'clearTime', 3: 'clearAh', 4: 'clearWh' };

/** What a group command [address, value] does to each supply that it reaches. */
const groupCommands: Record<string, (supply: Supply, value: number) => void> = {
  ...Object.fromEntries(
    [...sameNameCommands.map(name => [name, name] as const), ...Object.entries(renamedCommands)].map(
      ([method, order]) => [method, (unit: Supply, value: number) => unit.runCommand(order, value)],
    ),
  ),
  listclear: (unit, what) => clearCommands[what] && unit.runCommand(clearCommands[what], 0),
  'mppt-sw': (unit, on) => unit.setTracking(on === 1),
};

/** Slaves of every sort that a list has to cope with. */
export const mixedRack: SlaveSeed[] = [
  { address: 1 },
  { address: 2, state: { [positions.model]: 24577, [positions['V-SET']]: 4800 }, ohms: 12 },
  { address: 3, state: { [positions.fahrenheit]: 1, [positions.probe]: 802, [positions['V-SET']]: 500 }, ohms: 4 },
  { address: 5, online: 0 },
  { address: 7, state: { [positions['V-SET']]: 2400, [positions['I-SET']]: 1500 }, ohms: 10 },
  { address: 12, state: { [positions['V-SET']]: 900 }, online: 2 },
  { address: 20, state: { [positions['V-SET']]: 330 }, isListed: false },
];

export const createMaster =
  (slaveSeeds: SlaveSeed[], storedPrograms?: StoredPrograms): BehaviourFactory =>
  device => {
    const bus = createSlaveBus(device, slaveSeeds);
    const first = bus.wiredSlaves.get(slaveSeeds[0]!.address)!.unit;
    /** The slave whose own screen is open. A report names no slave, so it can only be one. */
    let openedAddress: number | undefined;

    const createReport = (unit: Supply) => ({ MAC: device.mac, method: 'pw_return', param: unit.state, ERR: 0 });
    const reportSlave = (address?: number) =>
      bus.findSupplies(address).forEach(unit => device.sendUnnamedReport('PROWT', createReport(unit)));
    /** The master's tile shows the slave that is on the master's own display. */
    const reportHomeSlave = () => reportSlave(bus.getHomeAddress());
    const simulateAll = () => bus.findSupplies(ALL_SLAVES).forEach(unit => unit.simulate());
    function reportAll() {
      device.sendUnnamedReport('PROWT', bus.createListReport());
      reportSlave(openedAddress);
    }
    device.environment.runEvery(4000, () => {
      simulateAll();
      reportAll();
    });

    // A program names no slave. It drives them all, and its amperes are in the steps of the first.
    const programs = createSupplyPrograms(
      device,
      {
        isPowered: () => true,
        reportChange: reportAll,
        setOutput(on, values) {
          const units = bus.findSupplies(ALL_SLAVES);
          const steps = units.map(({ state }) => (isBig(state) ? 100 : 1000));
          units.forEach((unit, i) =>
            unit.applyProgramStep(on, values && [values[0]!, (values[1]! * steps[i]!) / steps[0]!]),
          );
        },
      },
      storedPrograms,
    );

    /** The texts of a supply's own screens. With "add" null they come from the tile; its further pages name nobody. */
    const createSupplyHandlers = (unit: Supply, onDone: () => void): Record<string, CommandHandler> => ({
      find: onDone,
      ...unit.createCommandHandlers(onDone),
      ...unit.charging,
      ...createGroupHandlers(device, unit),
      // All on the bus keep to its rate. The master goes on with a slave under its new address.
      BaudRate: onDone,
      SlaveAdd({ param }) {
        const from = unit.state[positions.SlaveAdd]!;
        if (isWhole(param)) bus.edits.listmodify(from, param);
        if (openedAddress === from) openedAddress = unit.state[positions.SlaveAdd];
        onDone();
      },
    });
    const forwardToSlave: CommandHandler = message => {
      const { add, method = '' } = message;
      if (isWhole(add) && add !== ALL_SLAVES) openedAddress = add;
      const [unit] = bus.findSupplies(
        add === null ? bus.getHomeAddress() : (add ?? openedAddress ?? bus.getHomeAddress()),
      );
      if (!unit || add === ALL_SLAVES) return;
      const reactions = createSupplyHandlers(unit, () => {
        reportAll();
        if (add === null) reportHomeSlave();
      });
      reactions[String(method)]!(message);
    };
    const singleSlaveHandlers = Object.keys(createSupplyHandlers(first, reportAll)).map(
      (method): [string, CommandHandler] => [method, forwardToSlave],
    );

    const groupHandlers = Object.entries(groupCommands).map(([method, callback]): [string, CommandHandler] => [
      method,
      message => {
        const { param } = message;
        if (!Array.isArray(param))
          return singleSlaveHandlers.some(([name]) => name === method) && forwardToSlave(message);
        if (!areWhole(param) || param.length !== 2) return;
        for (const unit of bus.findSupplies(param[0])) callback(unit, param[1]!);
        // The master's own page of the log asks for this address.
        if (method === 'listsw' && param[0] === ALL_SLAVES)
          device.switchLog.addEntry(actions.output[param[1] ? 1 : 0], causes.app, { add: ALL_SLAVES });
        reportAll();
      },
    ]);
    const editHandlers = Object.entries(bus.edits).map(([method, edit]): [string, CommandHandler] => [
      method,
      ({ param }) => {
        if (!areWhole(param) || param.length !== edit.length) return;
        edit(param[0]!, param[1]!);
        reportAll();
      },
    ]);

    const replyWithGroup: CommandHandler = ({ add, ground }) => {
      const param = bus.findSupplies(add)[0]?.groups.readGroup(ground);
      if (param) device.reply({ method: 'gp_return', param });
    };

    return {
      reportStatus() {
        reportAll();
        if (openedAddress === undefined) reportHomeSlave();
      },
      onLanHandshake() {},
      chip: { state: first.state, model: positions.model, numbering: 'current' },
      handlers: {
        PowerRefresh: () => reportSlave(openedAddress ?? bus.getHomeAddress()),
        APPWT: {
          ...Object.fromEntries([...singleSlaveHandlers, ...groupHandlers, ...editHandlers]),
          ...createDisplayHandlers(device),
          ...programs.handlers,
          devlist() {
            openedAddress = undefined;
            device.reply(bus.createListReport());
          },
          // The list lies beneath a slave's screen and shares its way, so both are served.
          AutoRsp({ add }) {
            if (isWhole(add) && add !== ALL_SLAVES) openedAddress = add;
            device.repeatReport(() => {
              simulateAll();
              for (const unit of bus.findSupplies(openedAddress)) device.reply(createReport(unit));
              return bus.createListReport();
            });
          },
          gp_find: replyWithGroup,
          gp_write(message) {
            for (const unit of bus.findSupplies(message['add']))
              unit.groups.writeGroup(message['ground'], message['param']);
            replyWithGroup(message);
          },
        },
      },
      controls: {
        ...programs.controls,
        slaves(count: number) {
          bus.fillUpTo(count);
          reportAll();
        },
        slave({
          address,
          online,
          registers,
          load,
        }: {
          address: number;
          online?: number;
          registers?: never;
          load?: number;
        }) {
          const slave = bus.wiredSlaves.get(address);
          if (!slave) throw new Error(`no supply has the address ${address}`);
          const slaveControls = slave.unit.createControls(() => {});
          if (online !== undefined) slave.online = online;
          if (registers) slaveControls.registers(registers);
          if (load !== undefined) slaveControls.load(load);
          reportAll();
        },
      },
    };
  };
