/** Upgrades of modules and of the chips behind them: they take their time, can fail, and end in a new version. */
import type { Device, Reaction } from '../device.mts';

type Report = { code: number; percent?: number; err: number };
type Fail = { stage: number; err: number };

const each = (...codes: number[]) => codes.map((code): Report => ({ code, err: 0 }));
const tenths = (code: number) => Array.from({ length: 11 }, (_, percent): Report => ({ code, percent, err: 0 }));
/**
 * Twelve reports: code 2 with `percent` 0 to 10, then code 3. At 500 ms apiece the last one goes
 * out after 6 seconds.
 */
const module = [...tenths(2), ...each(3)];
const stages = {
  current: [...each(0, 1, 2, 3), ...tenths(4), ...each(5, 10)],
  older: each(1, 2, 3, 4, 5, 6, 7),
};

/** Comes behind every stage. */
const RESULT = Number.MAX_VALUE;

/** What every module understands about firmware. */
export function firmware(device: Device): Record<string, Reaction> {
  let running = false;
  let lostFrom = Infinity;
  // With `lostFrom` at Infinity even RESULT is below it, so nothing is lost. Any smaller stage,
  // such as 3, also swallows the result.
  const aloud = (stage: number, say: () => void) => (stage < lostFrom ? say() : device.unheard(say));

  const rests = ({ code, percent }: Report) => {
    // A rest without `percent` takes over the report's own, so it matches every report of its
    // stage. Without a rest, `stage` is undefined and matches no code.
    const { stage, percent: at = percent } = device.upgradeRestsAt ?? {};
    return stage === code && at === percent;
  };

  /** One report after the other, up to the failure that a test asked for; `refused` ends it at the first one. */
  const run = (
    reports: Report[],
    refused: Fail | false,
    tell: (report: Report) => void,
    end: (err: number) => void,
  ) => {
    // A second upgrade during the first is dropped without a report, and its `end` is never
    // called.
    if (running) return;
    running = true;
    lostFrom = device.losesUpgradeFrom ?? Infinity;
    // Taken over once, so the loss holds for this upgrade only.
    device.losesUpgradeFrom = undefined;
    const say = (report: Report) => aloud(report.code, () => tell(report));
    const go = (at: number) => {
      // A device that went offline stops here, without calling `end`.
      running = device.online;
      if (!running) return void (device.loading = false);
      const last = at === reports.length - 1;
      const fail = refused || device.fail;
      // A failure set for a stage that these reports lack strikes at the last one.
      if (fail && (refused || last || fail.stage === reports[at]!.code)) {
        say({ ...reports[at]!, code: fail.stage, err: fail.err });
        if (!refused) device.fail = undefined;
      } else {
        say(reports[at]!);
        // The rest is looked up anew every 500 ms, after its report has gone out, until it no
        // longer matches.
        const goOn = () => device.world.after(500, () => (rests(reports[at]!) ? goOn() : go(at + 1)));
        if (!last) return void goOn();
      }
      running = false;
      // A refused module has `err` 0 and stage 4, so `end` gets 4; success gives 0.
      end(fail ? fail.err || fail.stage : 0);
    };
    device.world.after(500, () => go(0));
  };

  const upgradeModule = (url: unknown, tell: (report: Report) => void, result: (err: number) => void) => {
    // Left alone while another upgrade runs, because `run` then ignores this call and nothing here
    // would reset it.
    if (!running) device.loading = true;
    run(module, url !== device.record.guJianDownLoadUrl && { stage: 4, err: 0 }, tell, err => {
      device.loading = !err;
      // Told before the device goes offline for its 3 seconds of restart.
      aloud(RESULT, () => result(err));
      if (err) return;
      device.online = false;
      device.world.after(3000, () => {
        device.version = device.record.guJianBanBen ?? device.version;
        device.loading = false;
        device.online = true;
      });
    });
  };

  return {
    version: () => device.say('returnversion', { version: device.version }),
    update({ codeurl, param }) {
      const { upgraded, tellsProgress, addressFirst } = device.behaviour;
      const words = addressFirst ? ['returnupdate', '/returnupdate'] : ['returnupdate'];
      // Progress is withheld only where `upgraded` replaces the usual result and `tellsProgress`
      // is not set.
      upgradeModule(
        codeurl ?? param,
        report => (upgraded && !tellsProgress) || device.say('ClientProducerToServer', { method: 'update', ...report }),
        upgraded ?? (err => words.forEach(word => device.say(word, { update: err || 2 }))),
      );
    },
    upload: ({ codeurl }) =>
      upgradeModule(
        codeurl,
        () => {},
        err => {
          device.say('ClientProducerToServer', { method: 'upload', param: err || 2 });
          // The app's list takes that `param` for the device's state.
          device.behaviour.status();
        },
      ),
    download({ codeurl, param }) {
      const { chip } = device.behaviour;
      if (!chip) return;
      const [model, version] = Array.isArray(param) ? param.map(Number) : [];
      // Holds the version itself when all fits. A missing, zero or non-numeric version is falsy
      // and refuses the upgrade, as a wrong model does.
      const right =
        model === chip.state[chip.model] && String(codeurl).endsWith(`/firmware/KP-${model}.bin`) && version;
      const reports = stages[chip.numbering];
      run(
        reports,
        !right && { stage: reports[0]!.code, err: 1 },
        report => device.say('ClientProducerToServer', { method: 'iap', ...report }),
        err => {
          if (err) return;
          // The chip's version sits right behind its model in `state`.
          chip.state[chip.model + 1] = version;
          (chip.tell ?? device.behaviour.status)();
        },
      );
    },
  };
}
