/** The controller of a cold store: what it hears and says. Only its status names the device, and only that has no method. */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { createSlotSchedule } from '../parts/slots.mts';
import { createFrequencyHandler } from '../parts/uploadFrequency.mts';
import { between, createWriteHandlers, roundToTenth, onOff, parseNumbers, upTo } from '../parts/ranges.mts';
import { positions, simulateColdRun } from './coldStoreControl.mts';

const degrees = between(-40, 110);
const hours = between(1, 24);
const minutes = between(1, 60);

export const createColdStore = (): BehaviourFactory => device => {
  const coldRun = simulateColdRun(device, () => device.sendReport('PROWT', { param: coldRun.state, ERR: 0 }));
  const { state, cooling, defrost, updateAndReport } = coldRun;
  /** City, time zone, notice flag, upload frequency and its unit. */
  const record: unknown[] = [['深圳', 'Shenzhen'], 27, 0, 5, 1];
  const reportSetting = () => device.sendUnnamedReport('PROWT', { method: 'setting', param: record });
  device.simulate(state, coldRun.simulate);

  /** The start and stop that it returns to when no slot holds. */
  let savedThresholds: number[] | undefined;
  const schedule = createSlotSchedule(device, {
    haveEnd: true,
    createSeedValues: warmer => [
      1,
      (state[positions.coolStart]! + warmer) * 10,
      (state[positions.coolStop]! + warmer) * 10,
    ],
    onActiveSlot(slot) {
      savedThresholds ??= [state[positions.coolStart]!, state[positions.coolStop]!];
      state.splice(positions.coolStart, 2, ...(slot ? [slot[3] / 10, slot[4] / 10] : savedThresholds));
      if (!slot) savedThresholds = undefined;
      coldRun.setSlotActive(Boolean(slot));
    },
  });

  /** A query is a write that brings no list. The status follows only where the new values change the run. */
  const createAnswer = (method: string, param: number[]) => () => {
    const before = [state[positions.phase], state[positions.alarm]];
    coldRun.updateState();
    device.sendUnnamedReport('PROWT', { method, param });
    if (String(before) !== String([state[positions.phase], state[positions.alarm]])) updateAndReport();
  };
  const createCalibration =
    (reading: number, offset: number): CommandHandler =>
    ({ param }) => {
      const [correction = state[offset]!] = parseNumbers(param, between(-10, 10)) ?? [];
      state[reading] = roundToTenth(state[reading]! + correction - state[offset]!);
      state[offset] = correction;
      updateAndReport();
    };
  const createReadingControl = (position: number) => (reading: number) => {
    state[position] = reading;
    updateAndReport();
  };

  return {
    reportStatus: updateAndReport,
    chip: { state, model: positions.model, numbering: 'older' },
    handlers: {
      ServerProducerToClient: schedule.handlers,
      APPWT: {
        find: updateAndReport,
        ...createWriteHandlers(
          state,
          {
            poweron: [positions.power, onOff],
            c_start: [positions.coolStart, degrees],
            c_stop: [positions.coolStop, degrees],
            d_start: [positions.defrostStart, degrees],
            d_stop: [positions.defrostStop, degrees],
            def_sw: [positions.defrostOn, onOff],
          },
          updateAndReport,
        ),
        ...createWriteHandlers(
          state,
          { c_mode: [positions.coolMode, upTo(2)], c_man_t: [positions.coolHours, hours] },
          coldRun.startCooling,
          updateAndReport,
        ),
        ...createWriteHandlers(
          state,
          { d_man_t: [positions.defrostMinutes, minutes] },
          coldRun.startDefrost,
          updateAndReport,
        ),
        ...createWriteHandlers(
          state,
          { d_mode: [positions.defrostMode, upTo(2)] },
          coldRun.chooseDefrost,
          updateAndReport,
        ),
        ...createWriteHandlers(
          state,
          { cy_modify: [positions.cycleHours, hours, minutes] },
          coldRun.restartCycle,
          updateAndReport,
        ),
        c_fix: createCalibration(positions.reading, positions.offset),
        d_fix: createCalibration(positions.coil, positions.coilOffset),
        ...createWriteHandlers(
          cooling,
          { col_set: [0, between(0, 300), degrees, degrees], col_otpsw: [3, onOff], col_ltpsw: [4, onOff] },
          createAnswer('col_set', cooling),
        ),
        ...createWriteHandlers(
          defrost,
          { def_set: [0, between(1, 10), degrees, onOff], def_otpsw: [2, onOff] },
          createAnswer('def_set', defrost),
        ),
        setting: reportSetting,
        alilog: createFrequencyHandler(record, 3, reportSetting),
        ...createWriteHandlers(record, { wechat: [2, onOff] }, reportSetting),
      },
    },
    controls: {
      reading: createReadingControl(positions.reading),
      coil: createReadingControl(positions.coil),
      sensor: coldRun.setSensorPresent,
    },
  };
};
