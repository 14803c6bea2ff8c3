/** The master of a bus of supplies. It has no output of its own: it lists its slaves and hands commands on to them. */
import type { Family, Reaction } from '../device.mts';
import { actions, causes } from '../parts/switchLog.mts';
import type { Programs } from '../programs/store.mts';
import { supplyPrograms } from '../programs/supplyPrograms.mts';
import { front } from '../supplies/front.mts';
import { groupTexts } from '../supplies/powerSupply.mts';
import { at, isBig, isWhole, wholeNumbers } from '../supplies/registers.mts';
import type { Supply } from '../supplies/supply.mts';
import { ALL, slaves, type SlaveStart } from './slaves.mts';

const asItIs = 'BUZZER LOCK S-INI S-LVP S-OVP S-OCP S-OPP S-OHP_H S-OAH S-OWH S-OTP S-ETP'.split(' ');
const renamed = { listsw: 'ONOFF', listcv: 'V-SET', listcc: 'I-SET', listcall: 'EXTRACT-M' };
const clears: Record<number, string> = { 1: 'PROTECT', 2: 'clearTime', 3: 'clearAh', 4: 'clearWh' };

/** What a group command [address, value] does to each supply that it reaches. */
const groupCommands: Record<string, (unit: Supply, value: number) => void> = {
  ...Object.fromEntries(
    [...asItIs.map(name => [name, name] as const), ...Object.entries(renamed)].map(([method, order]) => [
      method,
      (unit: Supply, value: number) => unit.obey(order, value),
    ]),
  ),
  listclear: (unit, what) => clears[what] && unit.obey(clears[what], 0),
  'mppt-sw': (unit, on) => unit.track(on === 1),
};

/** Slaves of every sort that a list has to cope with. */
export const mixedRack: SlaveStart[] = [
  { address: 1 },
  { address: 2, state: { [at.model]: 24577, [at['V-SET']]: 4800 }, ohms: 12 },
  { address: 3, state: { [at.fahrenheit]: 1, [at.probe]: 802, [at['V-SET']]: 500 }, ohms: 4 },
  { address: 5, online: 0 },
  { address: 7, state: { [at['V-SET']]: 2400, [at['I-SET']]: 1500 }, ohms: 10 },
  { address: 12, state: { [at['V-SET']]: 900 }, online: 2 },
  { address: 20, state: { [at['V-SET']]: 330 }, listed: false },
];

export const master =
  (starts: SlaveStart[], held?: Programs): Family =>
  device => {
    const bus = slaves(device, starts);
    const first = bus.wired.get(starts[0]!.address)!.unit;
    /** The slave whose own screen is open. A report names no slave, so it can only be one. */
    let watched: number | undefined;

    const reportOf = (unit: Supply) => ({ MAC: device.mac, method: 'pw_return', param: unit.state, ERR: 0 });
    const tellOf = (address?: number) => bus.reach(address).forEach(unit => device.sayBare('PROWT', reportOf(unit)));
    /** The master's tile shows the slave that is on the master's own display. */
    const tellHome = () => tellOf(bus.home());
    const measure = () => bus.reach(ALL).forEach(unit => unit.live());
    function changed() {
      device.sayBare('PROWT', bus.list());
      tellOf(watched);
    }
    device.world.every(4000, () => {
      measure();
      changed();
    });

    // A program names no slave. It drives them all, and its amperes are in the steps of the first.
    const programs = supplyPrograms(
      device,
      {
        powered: () => true,
        changed,
        set(on, values) {
          const units = bus.reach(ALL);
          const steps = units.map(({ state }) => (isBig(state) ? 100 : 1000));
          units.forEach((unit, i) => unit.drive(on, values && [values[0]!, (values[1]! * steps[i]!) / steps[0]!]));
        },
      },
      held,
    );

    /** The texts of a supply's own screens. With "add" null they come from the tile; its further pages name nobody. */
    const ofOneSupply = (unit: Supply, then: () => void): Record<string, Reaction> => ({
      find: then,
      ...unit.commands(then),
      ...unit.charging,
      ...groupTexts(device, unit),
      // All on the bus keep to its rate. The master goes on with a slave under its new address.
      BaudRate: then,
      SlaveAdd({ param }) {
        const from = unit.state[at.SlaveAdd]!;
        if (isWhole(param)) bus.edits.listmodify(from, param);
        if (watched === from) watched = unit.state[at.SlaveAdd];
        then();
      },
    });
    const handOn: Reaction = heard => {
      const { add, method = '' } = heard;
      if (isWhole(add) && add !== ALL) watched = add;
      const [unit] = bus.reach(add === null ? bus.home() : (add ?? watched ?? bus.home()));
      if (!unit || add === ALL) return;
      const reactions = ofOneSupply(unit, () => {
        changed();
        if (add === null) tellHome();
      });
      reactions[String(method)]!(heard);
    };
    const single = Object.keys(ofOneSupply(first, changed)).map((method): [string, Reaction] => [method, handOn]);

    const group = Object.entries(groupCommands).map(([method, act]): [string, Reaction] => [
      method,
      heard => {
        const { param } = heard;
        if (!Array.isArray(param)) return single.some(([name]) => name === method) && handOn(heard);
        if (!wholeNumbers(param) || param.length !== 2) return;
        for (const unit of bus.reach(param[0])) act(unit, param[1]!);
        // The master's own page of the log asks for this address.
        if (method === 'listsw' && param[0] === ALL)
          device.switching.note(actions.output[param[1] ? 1 : 0], causes.app, { add: ALL });
        changed();
      },
    ]);
    const edits = Object.entries(bus.edits).map(([method, edit]): [string, Reaction] => [
      method,
      ({ param }) => {
        if (!wholeNumbers(param) || param.length !== edit.length) return;
        edit(param[0]!, param[1]!);
        changed();
      },
    ]);

    const answerGroup: Reaction = ({ add, ground }) => {
      const param = bus.reach(add)[0]?.groups.read(ground);
      if (param) device.answer({ method: 'gp_return', param });
    };

    return {
      status() {
        changed();
        if (watched === undefined) tellHome();
      },
      greeted() {},
      chip: { state: first.state, model: at.model, numbering: 'current' },
      hears: {
        PowerRefresh: () => tellOf(watched ?? bus.home()),
        APPWT: {
          ...Object.fromEntries([...single, ...group, ...edits]),
          ...front(device),
          ...programs.hears,
          devlist() {
            watched = undefined;
            device.answer(bus.list());
          },
          // The list lies beneath a slave's screen and shares its way, so both are served.
          AutoRsp({ add }) {
            if (isWhole(add) && add !== ALL) watched = add;
            device.keepTelling(() => {
              measure();
              for (const unit of bus.reach(watched)) device.answer(reportOf(unit));
              return bus.list();
            });
          },
          gp_find: answerGroup,
          gp_write(heard) {
            for (const unit of bus.reach(heard['add'])) unit.groups.write(heard['ground'], heard['param']);
            answerGroup(heard);
          },
        },
      },
      controls: {
        ...programs.controls,
        slaves(count: number) {
          bus.fill(count);
          changed();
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
          const slave = bus.wired.get(address);
          if (!slave) throw new Error(`no supply has the address ${address}`);
          const own = slave.unit.controls(() => {});
          if (online !== undefined) slave.online = online;
          if (registers) own.registers(registers);
          if (load !== undefined) own.load(load);
          changed();
        },
      },
    };
  };
