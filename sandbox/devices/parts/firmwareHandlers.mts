/** Upgrades of modules and of the chips behind them: they take their time, can fail, and end in a new version. */
import type { Device, CommandHandler } from '../device.mts';

type ProgressReport = { code: number; percent?: number; err: number };
type Failure = { stage: number; err: number };

const createReports = (...codes: number[]) => codes.map((code): ProgressReport => ({ code, err: 0 }));
const createPercentReports = (code: number) =>
  Array.from({ length: 11 }, (_, percent): ProgressReport => ({ code, percent, err: 0 }));
const moduleReports = [...createPercentReports(2), ...createReports(3)];
const chipReports = {
  current: [...createReports(0, 1, 2, 3), ...createPercentReports(4), ...createReports(5, 10)],
  older: createReports(1, 2, 3, 4, 5, 6, 7),
};

/** Comes behind every stage. */
const RESULT = Number.MAX_VALUE;

/** What every module understands about firmware. */
export function firmwareHandlers(device: Device): Record<string, CommandHandler> {
  let isRunning = false;
  let lostFromStage = Infinity;
  const sendUnlessLost = (stage: number, send: () => void) =>
    stage < lostFromStage ? send() : device.runUnheard(send);

  const isPausedAt = ({ code, percent }: ProgressReport) => {
    const { stage, percent: pausedPercent = percent } = device.upgradeRestsAt ?? {};
    return stage === code && pausedPercent === percent;
  };

  /** One report after the other, up to the failure that a test asked for; `refused` ends it at the first one. */
  const runUpgrade = (
    reports: ProgressReport[],
    refusal: Failure | false,
    sendProgress: (report: ProgressReport) => void,
    onEnd: (err: number) => void,
  ) => {
    if (isRunning) return;
    isRunning = true;
    lostFromStage = device.losesUpgradeFrom ?? Infinity;
    device.losesUpgradeFrom = undefined;
    const sendReport = (report: ProgressReport) => sendUnlessLost(report.code, () => sendProgress(report));
    const runStep = (index: number) => {
      isRunning = device.online;
      if (!isRunning) return void (device.isUpgrading = false);
      const isLast = index === reports.length - 1;
      const failure = refusal || device.fail;
      if (failure && (refusal || isLast || failure.stage === reports[index]!.code)) {
        sendReport({ ...reports[index]!, code: failure.stage, err: failure.err });
        if (!refusal) device.fail = undefined;
      } else {
        sendReport(reports[index]!);
        const continueLater = () =>
          device.environment.runAfter(500, () => (isPausedAt(reports[index]!) ? continueLater() : runStep(index + 1)));
        if (!isLast) return void continueLater();
      }
      isRunning = false;
      onEnd(failure ? failure.err || failure.stage : 0);
    };
    device.environment.runAfter(500, () => runStep(0));
  };

  const upgradeModule = (
    url: unknown,
    sendProgress: (report: ProgressReport) => void,
    reportResult: (err: number) => void,
  ) => {
    if (!isRunning) device.isUpgrading = true;
    runUpgrade(moduleReports, url !== device.record.guJianDownLoadUrl && { stage: 4, err: 0 }, sendProgress, err => {
      device.isUpgrading = !err;
      sendUnlessLost(RESULT, () => reportResult(err));
      if (err) return;
      device.online = false;
      device.environment.runAfter(3000, () => {
        device.version = device.record.guJianBanBen ?? device.version;
        device.isUpgrading = false;
        device.online = true;
      });
    });
  };

  return {
    version: () => device.sendReport('returnversion', { version: device.version }),
    update({ codeurl, param }) {
      const { reportUpgradeResult, reportsUpgradeProgress, usesAddressFirstTopics } = device.behaviour;
      const topicNames = usesAddressFirstTopics ? ['returnupdate', '/returnupdate'] : ['returnupdate'];
      upgradeModule(
        codeurl ?? param,
        report =>
          (reportUpgradeResult && !reportsUpgradeProgress) ||
          device.sendReport('ClientProducerToServer', { method: 'update', ...report }),
        reportUpgradeResult ??
          (err => topicNames.forEach(topicName => device.sendReport(topicName, { update: err || 2 }))),
      );
    },
    upload: ({ codeurl }) =>
      upgradeModule(
        codeurl,
        () => {},
        err => {
          device.sendReport('ClientProducerToServer', { method: 'upload', param: err || 2 });
          // The app's list takes that `param` for the device's state.
          device.behaviour.reportStatus();
        },
      ),
    download({ codeurl, param }) {
      const { chip } = device.behaviour;
      if (!chip) return;
      const [model, version] = Array.isArray(param) ? param.map(Number) : [];
      const isValid =
        model === chip.state[chip.model] && String(codeurl).endsWith(`/firmware/KP-${model}.bin`) && version;
      const reports = chipReports[chip.numbering];
      runUpgrade(
        reports,
        !isValid && { stage: reports[0]!.code, err: 1 },
        report => device.sendReport('ClientProducerToServer', { method: 'iap', ...report }),
        err => {
          if (err) return;
          chip.state[chip.model + 1] = version;
          (chip.report ?? device.behaviour.reportStatus)();
        },
      );
    },
  };
}
