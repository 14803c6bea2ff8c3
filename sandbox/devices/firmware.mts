/** Upgrades of modules and of the chips behind them: they take their time, can fail, and end in a new version. */
import type { Device, Reaction } from './device.mts';

/** Firmware of the chips, by the model code that their status reports. */
const chips: Record<number, { name: string; version: string; url: string }> = Object.fromEntries(
  (
    [
      [1101, 'VT-101', 'V1.1.0'],
      [12010, 'VPS-1203', 'V1.0.9'],
      [24577, 'VPS-6020', 'V1.2.1'],
    ] as const
  ).map(([code, name, version]) => [code, { name, version, url: `https://firmware.example/chip/${name}.bin` }]),
);

/** The back end's configuration values about chips, by key. */
export const sysConfig: Record<string, string> = Object.fromEntries(
  Object.entries(chips).flatMap(([code, { name, version, url }]) => [
    [`GUJIANBANBEN${code}`, name],
    [`GUJIANBANBEN${name}`, version],
    [`GJURL${name}`, url],
  ]),
);

type Report = { code: number; percent?: number; err: number };
type Fail = { stage: number; err: number };

const each = (...codes: number[]) => codes.map((code): Report => ({ code, err: 0 }));
const tenths = (code: number) => Array.from({ length: 11 }, (_, percent): Report => ({ code, percent, err: 0 }));
const module = [...tenths(2), ...each(3)];
const chip = {
  current: [...each(0, 1, 2, 3), ...tenths(4), ...each(5, 10)],
  older: each(1, 2, 3, 4, 5, 6, 7),
};

/** What every module understands about firmware. */
export function firmware(device: Device): Record<string, Reaction> {
  let running = false;

  /** One report after the other, up to the failure that a test asked for; `refused` ends it at the first one. */
  const run = (
    reports: Report[],
    refused: Fail | false,
    tell: (report: Report) => void,
    end: (err: number) => void,
  ) => {
    if (running) return;
    running = true;
    const go = (at: number) => {
      running = device.online;
      if (!running) return;
      const last = at === reports.length - 1;
      const fail = refused || device.fail;
      if (fail && (refused || last || fail.stage === reports[at]!.code)) {
        tell({ ...reports[at]!, code: fail.stage, err: fail.err });
        if (!refused) device.fail = undefined;
      } else {
        tell(reports[at]!);
        if (!last) return void device.world.after(500, () => go(at + 1));
      }
      running = false;
      end(fail ? fail.err || fail.stage : 0);
    };
    device.world.after(500, () => go(0));
  };

  const upgradeModule = (url: unknown, tell: (report: Report) => void, result: (code: number) => void) =>
    run(module, url !== device.record.guJianDownLoadUrl && { stage: 4, err: 0 }, tell, err => {
      result(err || 2);
      if (err) return;
      device.online = false;
      device.world.after(3000, () => {
        device.version = device.record.guJianBanBen ?? device.version;
        device.online = true;
      });
    });

  return {
    version: () => device.say('returnversion', { version: device.version }),
    update: ({ codeurl }) =>
      upgradeModule(
        codeurl,
        report => device.say('ClientProducerToServer', { method: 'update', ...report }),
        update => device.say('returnupdate', { update }),
      ),
    // The list takes the result's `param` for a status, so a fresh status follows at once.
    upload: ({ codeurl }) =>
      upgradeModule(
        codeurl,
        () => {},
        param => {
          device.say('ClientProducerToServer', { method: 'upload', param });
          device.behaviour.status();
        },
      ),
    download: ({ codeurl, param }) => {
      const { chip: behind } = device.behaviour;
      if (!behind) return;
      const [code, version] = Array.isArray(param) ? (param as unknown[]) : [];
      const known = chips[Number(code)]?.url === codeurl && Number(version) > 0;
      run(
        chip[behind.numbering],
        !known && { stage: chip[behind.numbering][0]!.code, err: 1 },
        report => device.say('ClientProducerToServer', { method: 'iap', ...report }),
        err => {
          if (err) return;
          behind.upgraded(Number(version));
          device.behaviour.status();
        },
      );
    },
  };
}
