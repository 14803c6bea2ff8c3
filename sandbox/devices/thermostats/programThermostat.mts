/** A simulated thermostat that changes its set point step by step, in a program of three segments. */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { roundToTenth, onOff, parseNumbers, integerUpTo } from '../parts/ranges.mts';
import {
  createThermostatController,
  temperatureRange,
  usesStartAndStop,
  baseState,
  settings,
  type ThermostatSeed,
} from './controller.mts';
import { createTwoPointControl, updateAlarm } from './oneRelayThermostats.mts';

type Segment = [enabled: number, hours: number, minutesPerStep: number, tenthsOfDegreePerStep: number];

/** The commands that change a segment, in the order of the values in `Segment`. */
const segmentFields = {
  WListEnable: onOff,
  WListHour: integerUpTo(999),
  WListMinu: integerUpTo(999),
  WListTemp: integerUpTo(9999),
};

/**
 * The status array continues with: model, firmware version, pre-alarm temperature, running segment (0: none), remaining
 * minutes of that segment.
 */
export const createProgramThermostat =
  (seed: ThermostatSeed & { program: Segment[] }): BehaviourFactory =>
  device => {
    const state: unknown[] = [...baseState.with(12, 1), 1105, 107, 45, 0, 0];
    const program = structuredClone(seed.program);
    const updateRelay = createTwoPointControl(device, state);
    let runningSegment = 0;
    let minutesElapsed = 0;

    const getMinutesLeft = (segment: number) => {
      const [enabled, hours] = program[segment - 1]!;
      return enabled ? hours * 60 - minutesElapsed : 0;
    };
    /** Runs this segment, or the next one that has time left. The program ends after the third segment. */
    const continueFromSegment = (firstSegment: number) => {
      for (
        runningSegment = firstSegment;
        runningSegment && getMinutesLeft(runningSegment) <= 0;
        runningSegment = (runningSegment + 1) % 4
      )
        minutesElapsed = 0;
      [state[27], state[28]] = [runningSegment, runningSegment && getMinutesLeft(runningSegment)];
    };
    const scheduleNextMinute = () =>
      device.environment.runAt(device.environment.now() + 60_000, () => {
        scheduleNextMinute();
        if (!runningSegment || state[18] || state[1] !== 'A') return;
        const [, , interval, tenths] = program[runningSegment - 1]!;
        if (++minutesElapsed % interval === 0)
          for (const position of usesStartAndStop(state) ? [6, 7] : [6])
            state[position] = roundToTenth(Number(state[position]) + (state[5] === 'H' ? tenths : -tenths) / 10);
        continueFromSegment(runningSegment);
        device.reportStatus();
      });

    const reportProgram = () => device.reply({ method: 'rTempList', param: program });
    const writeHandlers = Object.entries(segmentFields).map(([method, takes], column): [string, CommandHandler] => [
      method,
      ({ param }) => {
        const [number = 0, value = 0] = parseNumbers(param, integerUpTo(3), takes) ?? [];
        const segment = program[number - 1];
        if (segment) {
          segment[column] = value;
          continueFromSegment(runningSegment || 1);
        }
        reportProgram();
      },
    ]);

    continueFromSegment(1);
    scheduleNextMinute();
    return createThermostatController(device, seed, {
      state,
      settings: { ...settings, alarm_temp: [26, temperatureRange] },
      chip: { modelPosition: 24 },
      commands: Object.fromEntries(writeHandlers),
      handlers: { APPWT: { rTempList: reportProgram } },
      updateOutputs() {
        updateAlarm(state, Number(state[3]) >= Number(state[26]));
        return updateRelay();
      },
      convertOtherValues({ convertTemperature, convertDifference }) {
        state[26] = convertTemperature(Number(state[26]));
        for (const segment of program) segment[3] = Math.round(convertDifference(segment[3]));
        reportProgram();
      },
    });
  };
