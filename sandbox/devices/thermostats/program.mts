/** The thermostat that moves its own set value through three segments, step by step. */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { roundToTenth, onOff, parseNumbers, upTo } from '../parts/ranges.mts';
import { createController, degrees, isStartStop, plainState, settings, type ThermostatSeed } from './controller.mts';
import { createTwoPointControl, updateAlarm } from './oneRelay.mts';

/**
 * For example, [1, 2, 30, 15] lasts 2 hours and moves the set value by 1.5 degrees every 30
 * minutes, so by 6 degrees in all.
 */
type Segment = [enabled: number, hours: number, minutesOfAStep: number, tenthsOfAStep: number];

/** In the order of a segment's columns. */
const segmentFields = { WListEnable: onOff, WListHour: upTo(999), WListMinu: upTo(999), WListTemp: upTo(9999) };

/** Behind the usual array: model, firmware, pre-alarm, the running segment (0: none), the minutes left of it. */
export const createProgramThermostat =
  (seed: ThermostatSeed & { program: Segment[] }): BehaviourFactory =>
  device => {
    // The added values must begin at position 24, because the code below relies on 24 and on 26 to
    // 28. `with` returns a copy, so the shared `plainState` stays unchanged.
    const state: unknown[] = [...plainState.with(12, 1), 1105, 107, 45, 0, 0];
    const program = structuredClone(seed.program);
    const updateRelay = createTwoPointControl(device, state);
    let runningSegment = 0;
    let minutesElapsed = 0;

    const minutesLeft = (segment: number) => {
      const [enabled, hours] = program[segment - 1]!;
      return enabled ? hours * 60 - minutesElapsed : 0;
    };
    /** From this segment on to the first that has work left; behind the third the program has ended. */
    const continueFrom = (from: number) => {
      // The body resets `minutesElapsed` before the next segment is tested, so that segment starts
      // with its full time. After segment 3, (3 + 1) % 4 gives 0, which ends the loop.
      for (
        runningSegment = from;
        runningSegment && minutesLeft(runningSegment) <= 0;
        runningSegment = (runningSegment + 1) % 4
      )
        minutesElapsed = 0;
      [state[27], state[28]] = [runningSegment, runningSegment && minutesLeft(runningSegment)];
    };
    const scheduleNextMinute = () =>
      device.environment.runAt(device.environment.now() + 60_000, () => {
        // This must come before the early return, or the first pause would end the ticks for good.
        // Paused minutes aren't counted.
        scheduleNextMinute();
        if (!runningSegment || state[18] || state[1] !== 'A') return;
        const [, , interval, tenths] = program[runningSegment - 1]!;
        // The step comes before `continueFrom`, so the last minute of a segment still counts: 120
        // minutes at an interval of 30 give four steps. With an interval of 0, the remainder is
        // NaN and the set value stays put.
        if (++minutesElapsed % interval === 0)
          for (const position of isStartStop(state) ? [6, 7] : [6])
            state[position] = roundToTenth(Number(state[position]) + (state[5] === 'H' ? tenths : -tenths) / 10);
        continueFrom(runningSegment);
        device.reportState();
      });

    const reportProgram = () => device.reply({ method: 'rTempList', param: program });
    const writeHandlers = Object.entries(segmentFields).map(([method, takes], column): [string, CommandHandler] => [
      method,
      ({ param }) => {
        // Rejected input gives number 0, so `program[-1]` is undefined and nothing is written. The
        // reply then shows the unchanged program.
        const [number = 0, value = 0] = parseNumbers(param, upTo(3), takes) ?? [];
        const segment = program[number - 1];
        if (segment) {
          segment[column] = value;
          // A running program keeps its place, unless the new value leaves its segment no time. An
          // ended one continues from segment 1.
          continueFrom(runningSegment || 1);
        }
        reportProgram();
      },
    ]);

    continueFrom(1);
    scheduleNextMinute();
    return createController(device, seed, {
      state,
      settings: { ...settings, alarm_temp: [26, degrees] },
      chip: { model: 24 },
      commands: Object.fromEntries(writeHandlers),
      handlers: { APPWT: { rTempList: reportProgram } },
      updateOutputs() {
        updateAlarm(state, Number(state[3]) >= Number(state[26]));
        return updateRelay();
      },
      convert({ temperature, difference }) {
        state[26] = temperature(Number(state[26]));
        // Steps are differences, so they convert without the offset of 32: 15 tenths become 27,
        // while a pre-alarm at 45 °C becomes 113 °F.
        for (const segment of program) segment[3] = Math.round(difference(segment[3]));
        reportProgram();
      },
    });
  };
