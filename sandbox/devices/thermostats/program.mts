/** The thermostat that moves its own set value through three segments, step by step. */
import type { Family, Reaction } from '../device.mts';
import { oneDecimal, onOff, taken, upTo } from '../parts/ranges.mts';
import { controller, degrees, isStartStop, plainState, settings, type Start } from './controller.mts';
import { twoPoint, warn } from './oneRelay.mts';

type Segment = [enabled: number, hours: number, minutesOfAStep: number, tenthsOfAStep: number];

/** In the order of a segment's columns. */
const writes = { WListEnable: onOff, WListHour: upTo(999), WListMinu: upTo(999), WListTemp: upTo(9999) };

/** Behind the usual array: model, firmware, pre-alarm, the running segment (0: none), the minutes left of it. */
export const programThermostat =
  (start: Start & { program: Segment[] }): Family =>
  device => {
    const state: unknown[] = [...plainState.with(12, 1), 1105, 107, 45, 0, 0];
    const program = structuredClone(start.program);
    const switchRelay = twoPoint(device, state);
    let running = 0;
    let minutesRun = 0;

    const minutesLeft = (segment: number) => {
      const [enabled, hours] = program[segment - 1]!;
      return enabled ? hours * 60 - minutesRun : 0;
    };
    /** From this segment on to the first that has work left; behind the third the program has ended. */
    const goOn = (from: number) => {
      for (running = from; running && minutesLeft(running) <= 0; running = (running + 1) % 4) minutesRun = 0;
      [state[27], state[28]] = [running, running && minutesLeft(running)];
    };
    const everyMinute = () =>
      device.world.at(device.world.now() + 60_000, () => {
        everyMinute();
        if (!running || state[18] || state[1] !== 'A') return;
        const [, , interval, tenths] = program[running - 1]!;
        if (++minutesRun % interval === 0)
          for (const place of isStartStop(state) ? [6, 7] : [6])
            state[place] = oneDecimal(Number(state[place]) + (state[5] === 'H' ? tenths : -tenths) / 10);
        goOn(running);
        device.report();
      });

    const tell = () => device.answer({ method: 'rTempList', param: program });
    const write = Object.entries(writes).map(([method, takes], column): [string, Reaction] => [
      method,
      ({ param }) => {
        const [number = 0, value = 0] = taken(param, upTo(3), takes) ?? [];
        const segment = program[number - 1];
        if (segment) {
          segment[column] = value;
          goOn(running || 1);
        }
        tell();
      },
    ]);

    goOn(1);
    everyMinute();
    return controller(device, start, {
      state,
      settings: { ...settings, alarm_temp: [26, degrees] },
      chip: { model: 24 },
      commands: Object.fromEntries(write),
      hears: { APPWT: { rTempList: tell } },
      regulate() {
        warn(state, Number(state[3]) >= Number(state[26]));
        return switchRelay();
      },
      convert({ temperature, difference }) {
        state[26] = temperature(Number(state[26]));
        for (const segment of program) segment[3] = Math.round(difference(segment[3]));
        tell();
      },
    });
  };
