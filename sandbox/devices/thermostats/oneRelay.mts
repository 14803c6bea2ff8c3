/** Thermostats and level controllers with one relay that raises or lowers the reading. */
import type { Device, Family } from '../device.mts';
import { atRest } from '../parts/state.mts';
import { controller, isStartStop, plainState, settings, type Start } from './controller.mts';
import { inching, switchingDelay } from './switching.mts';

/** Switches the relay between two thresholds, and says where that takes the reading. */
export function twoPoint(device: Device, state: unknown[]) {
  const mayStart = switchingDelay(device, state);
  return () => {
    const [reading, first, second] = [Number(state[3]), Number(state[6]), Number(state[7])];
    if (isStartStop(state)) state[5] = first <= second ? 'H' : 'C';
    const way = state[5] === 'H' ? 1 : -1;
    const [start, stop] = isStartStop(state) ? [first, second] : [first - second * way, first];
    const automatic = state[1] === 'A';
    const barred = state[18] || (automatic && (state[15] === 1 || (reading - stop) * way >= 0));
    if (barred) state[0] = 0;
    if (mayStart(automatic && !barred && !state[0] && (reading - start) * way <= 0)) state[0] = 1;
    const holds = automatic && !barred && !state[0] && (reading - start) * way > 0;
    const heading = state[0] ? stop + 12 * way : holds ? atRest(device, reading) : start - 6 * way;
    return state[4] === '%' ? Math.min(100, Math.max(0, heading)) : heading;
  };
}

/** Tells in place 15 that it is too warm or too cold, unless the sensor is lost. */
export function warn(state: unknown[], high: unknown) {
  const low = state[12] && Number(state[3]) <= Number(state[13]);
  if (state[15] !== 1) state[15] = high ? 2 : low ? 3 : 0;
}

const { wechat: _notices, led: _light, ...baseSettings } = settings;

/** The first family and the level controllers: model and firmware stand where others have notice flag and light. */
export const baseThermostat =
  (start: Start = {}): Family =>
  device =>
    oneRelay(device, start, plainState.toSpliced(20, 2, 1101, 107), { model: 20, settings: baseSettings });

/** The second family, with model and firmware behind the first one's array. Only it names its alarms. */
export const thermostat =
  (start: Start = {}): Family =>
  device =>
    oneRelay(device, start, [...plainState, 1102, 107], { model: 24, settings, warns: true });

/** The relay thermostat that has the second family's array; its screen would take an alarm for a lost sensor. */
export const relayThermostat =
  (start: Start = {}): Family =>
  device =>
    oneRelay(device, start, [...plainState, 0, 0], { model: 24, settings });

function oneRelay(
  device: Device,
  start: Start,
  state: unknown[],
  kind: { model: number; settings: typeof settings; warns?: true },
) {
  const switchRelay = twoPoint(device, state);
  return controller(device, start, {
    ...inching(device, state),
    state,
    settings: kind.settings,
    chip: { model: kind.model },
    scheduled: true,
    regulate() {
      if (kind.warns) warn(state, state[10] && Number(state[3]) >= Number(state[11]));
      return switchRelay();
    },
  });
}
