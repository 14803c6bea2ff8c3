/** What all thermostats with letters for their mode share: one flat array, its settings, the bus and the sensor. */
import type { Behaviour, Device, Reaction } from '../device.mts';
import { actions, causes } from '../parts/switchLog.mts';
import { setFrequency } from '../parts/uploadFrequency.mts';
import { baudRate, between, busAddress, oneDecimal, onOff, taken, upTo, type Range } from '../parts/ranges.mts';
import { drift } from '../parts/state.mts';
import { toUnit } from '../parts/units.mts';
import { schedule } from './schedule.mts';

/** The place that a method writes, and the numbers or the letters that it takes. */
type Setting = [place: number, takes: Range | string[]];

export const degrees = between(-999.9, 1999.9);

export const settings: Record<string, Setting> = {
  oprate: [1, ['A', 'M']],
  poweron: [2, upTo(2)],
  mode: [5, ['H', 'C']],
  stemp: [6, degrees],
  btemp: [7, degrees],
  fix: [8, degrees],
  delay: [9, upTo(9999)],
  sw_otp: [10, onOff],
  otp: [11, degrees],
  sw_ltp: [12, onOff],
  ltp: [13, degrees],
  beep: [14, onOff],
  stop: [18, onOff],
  sw_dly: [19, onOff],
  wechat: [20, onOff],
  led: [21, onOff],
};

/** The module's own side of the bus: it takes these also while it cannot reach the controller. */
const busSettings: Record<string, Setting> = {
  rate: [22, baudRate],
  slaveadd: [23, busAddress],
};

/** Places 0 to 23. Those that no setting names: 0 relay, 3 reading, 4 unit, 15 fault, 16 and 17 upload frequency. */
export const plainState = [0, 'A', 2, 24.4, 'C', 'H', 25, 1, 0, 0, 0, 60, 0, 2, 1, 0, 5, 1, 0, 0, 0, 0, 9600, 1];

export interface Start {
  /** Places of the array that begin with another value. */
  state?: Record<number, unknown>;
  /** Where the controller itself sits on the bus. */
  address?: number;
}

/** These models hold where they start and stop in places 6 and 7, not a set value and how far to leave it. */
export const isStartStop = (state: unknown[]) => Number(state[24]) >= 20481 && Number(state[24]) <= 20633;

interface Kind {
  state: unknown[];
  settings: Record<string, Setting>;
  /** Sets the outputs and alarms as the array now asks, and says where the reading is heading. */
  regulate: () => number;
  /** Methods that do more than write one place. The status follows each. */
  commands?: Record<string, Reaction>;
  /** What it answers in a way of its own, without a status. */
  hears?: Record<string, Record<string, Reaction>>;
  /** What else a change of unit concerns. */
  convert?: (to: ReturnType<typeof toUnit>) => void;
  /** It keeps a schedule of slots. */
  scheduled?: true;
  /** The array that holds model and firmware, where that is not the status, and the model's place in it. */
  chip: { state?: unknown[]; model: number };
}

function logSwitching({ switching }: Device, state: unknown[]) {
  // Where there are two relays, place 0 says which of them works.
  let worked = state[0];
  const why = () => {
    worked = state[0] || worked;
    if (state[1] === 'M' || state[18]) return undefined;
    if (state[15] === 1) return causes.sensorLost;
    return state[5] === 'C' || worked === 2 ? causes.cooling : causes.heating;
  };
  switching.watch({ isOn: () => state[18], logs: actions.stop });
  switching.watch({ isOn: () => state[0], why });
}

export function controller(device: Device, start: Start, kind: Kind): Behaviour {
  const { state } = kind;
  Object.assign(state, start.state);
  const bus = { rate: 9600, address: start.address ?? 1 };
  const isReached = () => state[22] === bus.rate && state[23] === bus.address;
  let held = false;
  const slots = kind.scheduled && schedule(device, state, () => isStartStop(state));
  logSwitching(device, state);

  const status = () => {
    if (isReached()) kind.regulate();
    device.say('PROWT', { param: state, ERR: isReached() ? 0 : 5 });
  };
  device.live(state, () => {
    if (isReached() && !held && state[15] !== 1) state[3] = drift(device, Number(state[3]), kind.regulate());
  });

  const writing = (table: Record<string, Setting>) =>
    Object.entries(table).map(([method, [place, takes]]): [string, Reaction] => [
      method,
      ({ param }) => {
        const value = Array.isArray(takes) ? takes.find(letter => letter === param) : taken(param, takes)?.[0];
        if (value === undefined) return;
        if (method === 'fix') state[3] = oneDecimal(Number(state[3]) + Number(value) - Number(state[place]));
        state[place] = value;
      },
    ]);

  const unit: Reaction = ({ param }) => {
    if (!(param === 'F' && state[4] === 'C') && !(param === 'C' && state[4] === 'F')) return;
    const { temperature, difference } = toUnit(param);
    for (const place of [3, 6, 11, 13]) state[place] = temperature(Number(state[place]));
    state[7] = (isStartStop(state) ? temperature : difference)(Number(state[7]));
    state[8] = difference(Number(state[8]));
    state[4] = param;
    slots?.convert({ temperature, difference });
    kind.convert?.({ temperature, difference });
  };

  const own = new Map(writing(busSettings)).set('alilog', setFrequency(state, 16));
  const passedOn = new Map([...writing(kind.settings), ...Object.entries(kind.commands ?? {})]);
  if (kind.settings['stemp']) passedOn.set('unit', unit);
  // Whatever is not taken is still answered: the unchanged status is the only refusal that there is.
  const methods = ['find', 'unit', ...Object.keys(settings), ...own.keys(), ...passedOn.keys()];
  const obey: Reaction = heard => {
    const method = String(heard['method']);
    own.get(method)?.(heard);
    if (isReached()) passedOn.get(method)?.(heard);
    status();
  };
  const reporting =
    <Value,>(act: (value: Value) => unknown) =>
    (value: Value) => {
      act(value);
      status();
    };

  return {
    status,
    chip: { state, ...kind.chip, numbering: 'older' },
    hears: {
      ...kind.hears,
      ServerProducerToClient: { ...kind.hears?.['ServerProducerToClient'], ...slots?.hears },
      APPWT: { ...Object.fromEntries(methods.map(method => [method, obey])), ...kind.hears?.['APPWT'] },
    },
    controls: {
      reading: reporting((value: number) => (state[3] = value)),
      hold: (value: boolean) => (held = value),
      sensor: reporting((works: boolean) => (state[15] = works ? 0 : 1)),
      bus: reporting((place: Partial<typeof bus>) => Object.assign(bus, place)),
      state: reporting((places: Start['state']) => Object.assign(state, places)),
    },
  };
}
