/**
 * Firmware upgrades of Wi-Fi modules, and of the controllers behind them (`chip`). An upgrade takes some seconds, and
 * tests can make it fail.
 */
import type { Device, CommandHandler } from '../device.mts';

/** `code` is the stage of the upgrade. `percent` counts in steps of 10 %: 4 means 40 %. */
type ProgressReport = { code: number; percent?: number; err: number };
type Failure = { stage: number; err: number };

const createProgressReports = (...codes: number[]) => codes.map((code): ProgressReport => ({ code, err: 0 }));
const createPercentReports = (code: number) =>
  Array.from({ length: 11 }, (_, percent): ProgressReport => ({ code, percent, err: 0 }));
const moduleReports = [...createPercentReports(2), ...createProgressReports(3)];
/** By `chip.upgradeStages`. */
const chipReports = {
  current: [...createProgressReports(0, 1, 2, 3), ...createPercentReports(4), ...createProgressReports(5, 10)],
  older: createProgressReports(1, 2, 3, 4, 5, 6, 7),
};

/** The stage of the result, which follows all other stages. */
const RESULT_STAGE = Number.MAX_VALUE;

/** Creates the handlers for firmware commands, which every device has. */
export function createFirmwareHandlers(device: Device): Record<string, CommandHandler> {
  let isRunning = false;
  let lostFromStage = Infinity;
  const sendUnlessLost = (stage: number, send: () => void) =>
    stage < lostFromStage ? send() : device.runSilently(send);

  const isPausedAt = ({ code, percent }: ProgressReport) => {
    const { stage, percent: pausedPercent = percent } = device.upgradeRestsAt ?? {};
    return stage === code && pausedPercent === percent;
  };

  /**
   * Sends the reports one after the other. The upgrade ends early if a test has requested a failure, and already at the
   * first report if there is a `refusal`.
   */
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
      sendUnlessLost(RESULT_STAGE, () => reportResult(err));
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
          // The app's device list takes the `param` above for the device's status, so the real status must follow.
          device.behaviour.reportStatus();
        },
      ),
    download({ codeurl, param }) {
      const { chip } = device.behaviour;
      if (!chip) return;
      const [model, version] = Array.isArray(param) ? param.map(Number) : [];
      const isValid =
        model === chip.state[chip.modelPosition] && String(codeurl).endsWith(`/firmware/KP-${model}.bin`) && version;
      const reports = chipReports[chip.upgradeStages];
      runUpgrade(
        reports,
        !isValid && { stage: reports[0]!.code, err: 1 },
        report => device.sendReport('ClientProducerToServer', { method: 'iap', ...report }),
        err => {
          if (err) return;
          chip.state[chip.modelPosition + 1] = version;
          (chip.report ?? device.behaviour.reportStatus)();
        },
      );
    },
  };
}
