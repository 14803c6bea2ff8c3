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

/**
 * The commands that change one value of a segment. Each entry contains the position of the value in `Segment`, and the
 * numbers that the thermostat accepts.
 */
const segmentCommands: Record<string, [position: number, range: Range]> = {
  WListEnable: [0, onOff],
  WListHour: [1, integerUpTo(999)],
  WListMinu: [2, integerUpTo(999)],
  WListTemp: [3, integerUpTo(9999)],
};

export const createProgramThermostat =
  (seed: ThermostatSeed & { program: Segment[] }): BehaviourFactory =>
  device => {
    const state: unknown[] = [...baseState.with(positions.lowAlarmEnabled, 1), 1105, 107, 45, 0, 0];
    const program = structuredClone(seed.program);
    const updateRelay = createTwoPointControl(device, state);
    let runningSegment = 0;
    let minutesElapsed = 0;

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
        runningSegment = (runningSegment + 1) % 4;
      }
      state[positions.runningSegment] = runningSegment;
      state[positions.minutesLeft] = runningSegment && getMinutesLeft(runningSegment);
    };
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
      if (minutesElapsed % minutesPerStep === 0) changeThresholds(tenthsOfDegreePerStep);
      continueFromSegment(runningSegment);
      device.reportStatus();
    };
    const scheduleNextMinute = () =>
      device.environment.runAt(device.environment.now() + 60_000, () => {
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
        for (const segment of program) segment[3] = Math.round(convertDifference(segment[3]));
        reportProgram();
      },
    });
  };
