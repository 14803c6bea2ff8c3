/** A simulated thermostat that changes its set point step by step, in a program of three segments. */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { roundToTenth, onOff, parseNumbers, integerUpTo, type Range } from '../parts/ranges.mts';
import { createThermostatController, temperatureRange, settings, type ThermostatSeed } from './controller.mts';
import { createTwoPointControl, updateAlarm } from './oneRelayThermostats.mts';
import { baseState, getNumber, positions as commonPositions, usesStartAndStop } from './positions.mts';

const positions = {
  ...commonPositions,
  /** Above this temperature, the thermostat reports an alarm. */
  preAlarm: 26,
  /** The number of the running segment, from 1 to 3. 0 if the program isn't running. */
  runningSegment: 27,
  /** The minutes until the end of the running segment. */
  minutesLeft: 28,
};

type Segment = [enabled: number, hours: number, minutesPerStep: number, tenthsOfDegreePerStep: number];
/** The positions of the values in `Segment`. */
const segmentPositions = { enabled: 0, hours: 1, minutesPerStep: 2, tenthsOfDegreePerStep: 3 } as const;

/**
 * The commands that change one value of a segment. Each entry contains the position of the value in `Segment`, and the
 * numbers that the thermostat accepts.
 */
const segmentCommands: Record<string, [position: number, range: Range]> = {
  WListEnable: [segmentPositions.enabled, onOff],
  WListHour: [segmentPositions.hours, integerUpTo(999)],
  WListMinu: [segmentPositions.minutesPerStep, integerUpTo(999)],
  WListTemp: [segmentPositions.tenthsOfDegreePerStep, integerUpTo(9999)],
};

export const createProgramThermostat =
  (seed: ThermostatSeed & { program: Segment[] }): BehaviourFactory =>
  device => {
    const state: unknown[] = [...baseState.with(positions.lowAlarmEnabled, 1), 1105, 107, 45, 0, 0];
    const program = structuredClone(seed.program);
    const updateRelay = createTwoPointControl(device, state);
    /** The number of the running segment, from 1 to 3. 0 if the program isn't running. */
    let runningSegment = 0;
    /** The minutes since the start of the running segment. */
    let minutesElapsed = 0;

    /** Returns how long the segment still takes if it is running now. Returns 0 for a disabled segment. */
    const getMinutesLeft = (segment: number) => {
      const [enabled, hours] = program[segment - 1]!;
      return enabled ? hours * 60 - minutesElapsed : 0;
    };
    /**
     * Continues the program with `firstSegment`. Skips segments that are disabled or have no time left. The program
     * ends after the third segment.
     */
    const continueFromSegment = (firstSegment: number) => {
      runningSegment = firstSegment;
      while (runningSegment && getMinutesLeft(runningSegment) <= 0) {
        minutesElapsed = 0;
        const isLast = runningSegment === program.length;
        runningSegment = isLast ? 0 : runningSegment + 1;
      }
      state[positions.runningSegment] = runningSegment;
      state[positions.minutesLeft] = runningSegment ? getMinutesLeft(runningSegment) : 0;
    };
    /** Raises the thresholds, or lowers them if the thermostat cools. */
    const changeThresholds = (tenthsOfDegree: number) => {
      const change = (state[positions.direction] === 'H' ? tenthsOfDegree : -tenthsOfDegree) / 10;
      state[positions.firstThreshold] = roundToTenth(getNumber(state, 'firstThreshold') + change);
      if (usesStartAndStop(state))
        state[positions.secondThreshold] = roundToTenth(getNumber(state, 'secondThreshold') + change);
    };
    const advanceProgramByMinute = () => {
      if (!runningSegment || state[positions.emergencyStop] || state[positions.mode] !== 'A') return;
      const [, , minutesPerStep, tenthsOfDegreePerStep] = program[runningSegment - 1]!;
      minutesElapsed++;
      const isStepOver = minutesElapsed % minutesPerStep === 0;
      if (isStepOver) changeThresholds(tenthsOfDegreePerStep);
      continueFromSegment(runningSegment);
      device.reportStatus();
    };
    /** Advances the program after a minute, and then every minute. */
    const scheduleNextMinute = () =>
      device.environment.runAt(device.environment.now() + 60_000, () => {
        // Schedule the next minute first, so that an error in this minute doesn't stop the program.
        scheduleNextMinute();
        advanceProgramByMinute();
      });

    const reportProgram = () => device.reply({ method: 'rTempList', param: program });
    const segmentHandlers: Record<string, CommandHandler> = {};
    for (const [method, [position, range]] of Object.entries(segmentCommands))
      segmentHandlers[method] = ({ param }) => {
        const [number = 0, value = 0] = parseNumbers(param, integerUpTo(3), range) ?? [];
        const segment = program[number - 1];
        if (segment) {
          segment[position] = value;
          continueFromSegment(runningSegment || 1);
        }
        reportProgram();
      };

    continueFromSegment(1);
    scheduleNextMinute();
    return createThermostatController(device, seed, {
      state,
      settings: { ...settings, alarm_temp: [positions.preAlarm, temperatureRange] },
      controllerFirmware: { modelPosition: positions.model },
      commands: segmentHandlers,
      handlers: { APPWT: { rTempList: reportProgram } },
      updateOutputs() {
        updateAlarm(state, getNumber(state, 'reading') >= Number(state[positions.preAlarm]));
        return updateRelay();
      },
      convertOtherValues({ convertTemperature, convertDifference }) {
        state[positions.preAlarm] = convertTemperature(Number(state[positions.preAlarm]));
        const position = segmentPositions.tenthsOfDegreePerStep;
        for (const segment of program) segment[position] = Math.round(convertDifference(segment[position]));
        reportProgram();
      },
    });
  };
