/** The controller of a cold store: what it hears and says. Only its status names the device, and only that has no method. */
import type { Family, Reaction } from '../device.mts';
import { slots } from '../parts/slots.mts';
import { setFrequency } from '../parts/uploadFrequency.mts';
import { between, checkedWrites, oneDecimal, onOff, taken, upTo } from '../parts/ranges.mts';
import { at, coldRun } from './coldRun.mts';

const degrees = between(-40, 110);
const hours = between(1, 24);
const minutes = between(1, 60);

export const coldStore = (): Family => device => {
  const run = coldRun(device, () => device.say('PROWT', { param: run.state, ERR: 0 }));
  const { state, cooling, defrost, changed } = run;
  /** City, time zone, notice flag, upload frequency and its unit. */
  const record: unknown[] = [['深圳', 'Shenzhen'], 27, 0, 5, 1];
  const setting = () => device.sayBare('PROWT', { method: 'setting', param: record });
  device.live(state, run.live);

  /** The start and stop that it returns to when no slot holds. */
  let ownValues: number[] | undefined;
  const schedule = slots(device, {
    lasting: true,
    seed: warmer => [1, (state[at.coolStart]! + warmer) * 10, (state[at.coolStop]! + warmer) * 10],
    follow(slot) {
      ownValues ??= [state[at.coolStart]!, state[at.coolStop]!];
      state.splice(at.coolStart, 2, ...(slot ? [slot[3] / 10, slot[4] / 10] : ownValues));
      if (!slot) ownValues = undefined;
      run.inSlot(Boolean(slot));
    },
  });

  /** A query is a write that brings no list. The status follows only where the new values change the run. */
  const answer = (method: string, param: number[]) => () => {
    const before = [state[at.phase], state[at.alarm]];
    run.settle();
    device.sayBare('PROWT', { method, param });
    if (String(before) !== String([state[at.phase], state[at.alarm]])) changed();
  };
  const calibrate =
    (reading: number, offset: number): Reaction =>
    ({ param }) => {
      const [by = state[offset]!] = taken(param, between(-10, 10)) ?? [];
      state[reading] = oneDecimal(state[reading]! + by - state[offset]!);
      state[offset] = by;
      changed();
    };
  const measure = (place: number) => (reading: number) => {
    state[place] = reading;
    changed();
  };

  return {
    status: changed,
    chip: { state, model: at.model, numbering: 'older' },
    hears: {
      ServerProducerToClient: schedule.hears,
      APPWT: {
        find: changed,
        ...checkedWrites(
          state,
          {
            poweron: [at.power, onOff],
            c_start: [at.coolStart, degrees],
            c_stop: [at.coolStop, degrees],
            d_start: [at.defrostStart, degrees],
            d_stop: [at.defrostStop, degrees],
            def_sw: [at.defrostOn, onOff],
          },
          changed,
        ),
        ...checkedWrites(
          state,
          { c_mode: [at.coolMode, upTo(2)], c_man_t: [at.coolHours, hours] },
          run.startCooling,
          changed,
        ),
        ...checkedWrites(state, { d_man_t: [at.defrostMinutes, minutes] }, run.startDefrost, changed),
        ...checkedWrites(state, { d_mode: [at.defrostMode, upTo(2)] }, run.chooseDefrost, changed),
        ...checkedWrites(state, { cy_modify: [at.cycleHours, hours, minutes] }, run.restartCycle, changed),
        c_fix: calibrate(at.reading, at.offset),
        d_fix: calibrate(at.coil, at.coilOffset),
        ...checkedWrites(
          cooling,
          { col_set: [0, between(0, 300), degrees, degrees], col_otpsw: [3, onOff], col_ltpsw: [4, onOff] },
          answer('col_set', cooling),
        ),
        ...checkedWrites(
          defrost,
          { def_set: [0, between(1, 10), degrees, onOff], def_otpsw: [2, onOff] },
          answer('def_set', defrost),
        ),
        setting,
        alilog: setFrequency(record, 3, setting),
        ...checkedWrites(record, { wechat: [2, onOff] }, setting),
      },
    },
    controls: { reading: measure(at.reading), coil: measure(at.coil), sensor: run.sensor },
  };
};
