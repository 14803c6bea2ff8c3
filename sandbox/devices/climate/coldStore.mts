/**
 * The messages of a simulated cold store controller. With the topic "PROWT", the device reports its status and its
 * settings. The status contains the MAC address and no `method`. The settings contain a `method` and no MAC address.
 */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { createSlotSchedule, slotPositions } from '../parts/slots.mts';
import { createUploadFrequencyHandler } from '../parts/uploadFrequency.mts';
import {
  numberBetween,
  createWriteHandlers,
  roundToTenth,
  onOff,
  parseNumbers,
  integerUpTo,
} from '../parts/ranges.mts';
import { coolingPositions, createColdStoreControl, defrostPositions, positions } from './coldStoreControl.mts';

const degrees = numberBetween(-40, 110);
const hours = numberBetween(1, 24);
const minutes = numberBetween(1, 60);

export const createColdStore = (): BehaviourFactory => device => {
  const coldStoreControl = createColdStoreControl(device, () =>
    device.sendReport('PROWT', { param: coldStoreControl.state, ERR: 0 }),
  );
  const { state, coolingRecord, defrostRecord, updateAndReport } = coldStoreControl;
  /** The city, the time zone, whether WeChat notices are on, the upload frequency and its unit. */
  const settingsRecord: unknown[] = [['深圳', 'Shenzhen'], 27, 0, 5, 1];
  const settingsPositions = { notices: 2, uploadFrequency: 3 };
  const reportSettings = () => device.sendRawReport('PROWT', { method: 'setting', param: settingsRecord });
  device.updateRegularly(state, coldStoreControl.simulate);

  /**
   * The start and stop temperatures that the user has set. They are saved here while a slot of the schedule replaces
   * them. `undefined` while no slot is active.
   */
  let savedThresholds: [start: number, stop: number] | undefined;
  const schedule = createSlotSchedule(device, {
    slotsHaveEnd: true,
    createInitialValues: warmer => [
      1,
      (state[positions.coolStart]! + warmer) * 10,
      (state[positions.coolStop]! + warmer) * 10,
    ],
    onActiveSlot(slot) {
      savedThresholds ??= [state[positions.coolStart]!, state[positions.coolStop]!];
      const [savedStart, savedStop] = savedThresholds;
      // In slots, temperatures are in tenths of a degree.
      state[positions.coolStart] = slot ? slot[slotPositions.first] / 10 : savedStart;
      state[positions.coolStop] = slot ? slot[slotPositions.second] / 10 : savedStop;
      if (!slot) savedThresholds = undefined;
      coldStoreControl.setSlotActive(Boolean(slot));
    },
  });

  /**
   * Returns a function that reports the cooling or defrost settings. The function runs after each query or change of
   * these settings. If the change affects the phase or the alarm, the function then reports the status.
   */
  const createRecordReporter = (method: string, param: number[]) => () => {
    const oldPhase = state[positions.phase];
    const oldAlarm = state[positions.alarm];
    coldStoreControl.updateState();
    device.sendRawReport('PROWT', { method, param });
    const hasChanged = state[positions.phase] !== oldPhase || state[positions.alarm] !== oldAlarm;
    if (hasChanged) updateAndReport();
  };
  /**
   * Creates the handler that changes the calibration offset of a sensor. The arguments are the positions of the
   * sensor's reading and of its offset.
   */
  const createCalibrationHandler =
    (readingPosition: number, offsetPosition: number): CommandHandler =>
    ({ param }) => {
      const oldOffset = state[offsetPosition]!;
      const [newOffset = oldOffset] = parseNumbers(param, numberBetween(-10, 10)) ?? [];
      state[readingPosition] = roundToTenth(state[readingPosition]! + newOffset - oldOffset);
      state[offsetPosition] = newOffset;
      updateAndReport();
    };
  /** Creates a function with which a test sets the reading at this position. */
  const createReadingControl = (position: number) => (reading: number) => {
    state[position] = reading;
    updateAndReport();
  };

  return {
    reportStatus: updateAndReport,
    controllerFirmware: { state, modelPosition: positions.model, upgradeStages: 'older' },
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
            def_sw: [positions.defrostEnabled, onOff],
          },
          updateAndReport,
        ),
        ...createWriteHandlers(
          state,
          { c_mode: [positions.coolMode, integerUpTo(2)], c_man_t: [positions.manualCoolHours, hours] },
          coldStoreControl.restartManualCooling,
          updateAndReport,
        ),
        ...createWriteHandlers(
          state,
          { d_man_t: [positions.manualDefrostMinutes, minutes] },
          coldStoreControl.restartManualDefrost,
          updateAndReport,
        ),
        ...createWriteHandlers(
          state,
          { d_mode: [positions.defrostMode, integerUpTo(2)] },
          coldStoreControl.applyDefrostMode,
          updateAndReport,
        ),
        ...createWriteHandlers(
          state,
          { cy_modify: [positions.cycleHours, hours, minutes] },
          coldStoreControl.restartDefrostCycle,
          updateAndReport,
        ),
        c_fix: createCalibrationHandler(positions.reading, positions.readingOffset),
        d_fix: createCalibrationHandler(positions.coil, positions.coilOffset),
        ...createWriteHandlers(
          coolingRecord,
          {
            col_set: [coolingPositions.delay, numberBetween(0, 300), degrees, degrees],
            col_otpsw: [coolingPositions.highAlarmEnabled, onOff],
            col_ltpsw: [coolingPositions.lowAlarmEnabled, onOff],
          },
          createRecordReporter('col_set', coolingRecord),
        ),
        ...createWriteHandlers(
          defrostRecord,
          {
            def_set: [defrostPositions.dripMinutes, numberBetween(1, 10), degrees, onOff],
            def_otpsw: [defrostPositions.coilLimitEnabled, onOff],
          },
          createRecordReporter('def_set', defrostRecord),
        ),
        setting: reportSettings,
        alilog: createUploadFrequencyHandler(settingsRecord, settingsPositions.uploadFrequency, reportSettings),
        ...createWriteHandlers(settingsRecord, { wechat: [settingsPositions.notices, onOff] }, reportSettings),
      },
    },
    controls: {
      reading: createReadingControl(positions.reading),
      coil: createReadingControl(positions.coil),
      sensor: coldStoreControl.setSensorPresent,
    },
  };
};
