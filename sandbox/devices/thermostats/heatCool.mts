/** The thermostat with a relay for heating and one for cooling, of which only one works at a time. */
import type { Family, Reaction } from '../device.mts';
import { atRest } from '../parts/state.mts';
import { controller, plainState, settings, type Start } from './controller.mts';
import { switchingDelay, switchWord } from './switching.mts';

const [RESTS, HEATS, COOLS] = [0, 1, 2];

/** Behind the usual array: model, firmware, watts, two unused, the heating relay, the cooling relay. */
export const heatCoolThermostat =
  (start: Start = {}): Family =>
  device => {
    const state: unknown[] = [...plainState, 1103, 107, 0, 0, 0, 0, 0];
    const mayStart = switchingDelay(device, state);
    const relay =
      (work: number): Reaction =>
      ({ param }) => {
        if (switchWord(param) === 1) state[0] = work;
        if (switchWord(param) === 0 && state[0] === work) state[0] = RESTS;
      };

    const regulate = () => {
      const above = Number(state[3]) - Number(state[6]);
      const automatic = state[1] === 'A';
      const barred = state[18] || (automatic && state[15] === 1);
      if (barred || (automatic && (state[0] === HEATS ? above >= 0 : above <= 0))) state[0] = RESTS;
      const isOff = above !== 0 && Math.abs(above) >= Number(state[7]);
      if (mayStart(automatic && !barred && !state[0] && isOff)) state[0] = above < 0 ? HEATS : COOLS;
      state[26] = state[0] ? 1450 : 3;
      [state[29], state[30]] = [Number(state[0] === HEATS), Number(state[0] === COOLS)];
      if (automatic && !barred && !state[0] && !isOff) return atRest(device, Number(state[3]));
      return Number(state[6]) + [4, 12, -12][Number(state[0])]!;
    };

    return controller(device, start, {
      state,
      settings,
      regulate,
      chip: { model: 24 },
      commands: {
        hot_relay: relay(HEATS),
        cold_relay: relay(COOLS),
        // The one switch of the list's tile: it turns the heating on, and whatever works off.
        relay: heard => relay(Number(state[0]) || HEATS)(heard),
      },
    });
  };
