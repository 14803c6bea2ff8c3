/** The clock's focus timer: four cycles of focus and rest, which it runs by itself. */
import type { Device, Reaction } from '../device.mts';
import { between, onOff, taken, upTo } from '../parts/ranges.mts';

type Plan = [name: string, focus: number, rest: number, sound: number, completed: number];

const [IDLE, PAUSED, RUNNING, FINISHED] = [0, 1, 2, 3];
/** How long it shows that a focus period is done. */
const CHEER = 3000;

export function focusTimer(device: Device) {
  const { world } = device;
  const plans: Plan[] = [
    ['Reading', 25, 5, 1, 3],
    ['写作业', 40, 10, 1, 12],
    ['Piano practice', 15, 3, 0, 0],
    ['', 25, 5, 1, 0],
  ];
  let [state, resting, cycle, current] = [IDLE, false, 0, 0];
  /** Of the period that has begun: its minutes, when it ends while it runs, and what is left of it during a pause. */
  let [length, ends, left] = [0, 0, 0];
  let callOff = () => {};

  const plan = () => plans[current]!;
  const tellPlans = () => device.say('PROWT', { method: 'tomatolist', param: plans });
  function tell() {
    const minutes = state === IDLE ? plan()[1] : length;
    const ms = [minutes * 60_000, left, Math.max(0, ends - world.now()), 0][state]!;
    const param = [state, Number(resting), cycle, 0, current, minutes, Math.ceil(ms / 1000)];
    device.say('PROWT', { method: 'tomato', param });
  }
  function become(next: number, then?: [time: number, act: () => void]) {
    callOff();
    state = next;
    if (then) callOff = world.at(...then);
    tell();
  }

  function run() {
    const minute = world.now() + 60_000;
    become(RUNNING, minute < ends - 1000 ? [minute, run] : [ends, end]);
  }
  function begin(rest: boolean) {
    resting = rest;
    length = plan()[rest ? 2 : 1];
    ends = world.now() + length * 60_000;
    run();
  }
  function idle(at: number) {
    [resting, cycle] = [false, at % 4];
    become(IDLE);
  }
  const rest = () => (plan()[2] ? begin(true) : idle(cycle + 1));
  function end() {
    if (resting) return idle(cycle + 1);
    plan()[4]++;
    become(FINISHED, [world.now() + CHEER, rest]);
    tellPlans();
  }

  /** Pause, start or resume, give up or skip, clear. */
  const keys = [
    () => {
      if (state !== RUNNING || resting) return tell();
      left = ends - world.now();
      become(PAUSED);
    },
    () => {
      if (state === PAUSED) ends = world.now() + left;
      [() => begin(false), run, tell, rest][state]!();
    },
    () => idle(resting || state === FINISHED ? cycle + 1 : cycle),
    () => {
      plan()[4] = 0;
      idle(0);
      tellPlans();
    },
  ];

  const methods: Record<string, Reaction> = {
    tomatolist: tellPlans,
    tomato: tell,
    tomatoctl: ({ param }) => (keys[taken(param, upTo(3))?.[0] ?? -1] ?? tell)(),
    tomatofocus({ param }) {
      const [chosen = current] = taken(param, upTo(plans.length - 1)) ?? [];
      if (chosen === current) return tell();
      [current, cycle] = [chosen, 0];
      // Who switches in the middle of the work goes on working.
      if (state === RUNNING) begin(false);
      else idle(0);
    },
    tomatoset({ param, index }) {
      const changed = plans[taken(index, upTo(plans.length - 1))?.[0] ?? -1];
      // The count is the clock's own: the app's copy of it may be old.
      const [name, ...given] = [param].flat().slice(0, 4);
      const numbers = taken(given, between(1, 99), upTo(99), onOff);
      if (numbers && typeof name === 'string') changed?.splice(0, 4, name, ...numbers);
      tellPlans();
    },
  };

  return {
    methods,
    controls: {
      endPeriod() {
        if (state === IDLE) throw new Error('the focus timer is idle');
        if (state === FINISHED) rest();
        else end();
      },
    },
  };
}
