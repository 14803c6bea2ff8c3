/**
 * Simulates firmware upgrades of Wi-Fi modules, and of the controllers behind them. An upgrade takes some seconds, and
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
/** The progress reports during an upgrade of the controller. The keys are the possible values of `upgradeStages`. */
const controllerReports = {
  current: [...createProgressReports(0, 1, 2, 3), ...createPercentReports(4), ...createProgressReports(5, 10)],
  older: createProgressReports(1, 2, 3, 4, 5, 6, 7),
};

/**
 * The result of an upgrade counts as its last stage. If a test lets the reports from a certain stage on get lost, the
 * result is always lost, too.
 */
const RESULT_STAGE = Number.MAX_VALUE;

/** Creates the handlers for firmware commands. Every device has these handlers. */
export function createFirmwareHandlers(device: Device): Record<string, CommandHandler> {
  let isRunning = false;
  let lostFromStage = Infinity;
  const sendUnlessLost = (stage: number, send: () => void) =>
    stage < lostFromStage ? send() : device.runSilently(send);

  const isPausedAt = ({ code, percent }: ProgressReport) => {
    const pause = device.upgradeRestsAt;
    return pause?.stage === code && (pause.percent === undefined || pause.percent === percent);
  };

  /**
   * Sends the reports one after the other, and then calls `onEnd`. With a `refusal`, the upgrade fails at the first
   * report. Without a `refusal`, the upgrade only fails if a test has set `device.fail`.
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
    const endUpgrade = (err: number) => {
      isRunning = false;
      onEnd(err);
    };

    const runStep = (index: number) => {
      if (!device.online) {
        isRunning = false;
        device.isUpgrading = false;
        return;
      }
      const report = reports[index]!;
      const isLast = index === reports.length - 1;
      const failure = refusal || device.fail;
      if (failure && (refusal || isLast || failure.stage === report.code)) {
        sendReport({ ...report, code: failure.stage, err: failure.err });
        if (!refusal) device.fail = undefined;
        endUpgrade(failure.err || failure.stage);
        return;
      }
      sendReport(report);
      if (isLast) endUpgrade(0);
      else scheduleStepAfter(index);
    };
    const scheduleStepAfter = (index: number) => {
      device.environment.runAfter(500, () => {
        if (isPausedAt(reports[index]!)) scheduleStepAfter(index);
        else runStep(index + 1);
      });
    };
    device.environment.runAfter(500, () => runStep(0));
  };

  const upgradeModule = (
    url: unknown,
    sendProgress: (report: ProgressReport) => void,
    reportResult: (err: number) => void,
  ) => {
    if (!isRunning) device.isUpgrading = true;
    const refusal = url !== device.record.guJianDownLoadUrl && { stage: 4, err: 0 };
    runUpgrade(moduleReports, refusal, sendProgress, err => {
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
      const sendProgress = (report: ProgressReport) => {
        if (!reportUpgradeResult || reportsUpgradeProgress)
          device.sendReport('ClientProducerToServer', { method: 'update', ...report });
      };
      const sendResult = (err: number) => {
        device.sendReport('returnupdate', { update: err || 2 });
        if (usesAddressFirstTopics) device.sendReport('/returnupdate', { update: err || 2 });
      };
      upgradeModule(codeurl ?? param, sendProgress, reportUpgradeResult ?? sendResult);
    },
    upload: ({ codeurl }) =>
      upgradeModule(
        codeurl,
        () => {},
        err => {
          device.sendReport('ClientProducerToServer', { method: 'upload', param: err || 2 });
          // The app's device list mistakes the `param` of this report for the device's status. So the device must send
          // its real status afterwards.
          device.behaviour.reportStatus();
        },
      ),
    download({ codeurl, param }) {
      const { controllerFirmware } = device.behaviour;
      if (!controllerFirmware) return;
      const [model, version] = Array.isArray(param) ? param.map(Number) : [];
      const isForThisModel =
        model === controllerFirmware.state[controllerFirmware.modelPosition] &&
        String(codeurl).endsWith(`/firmware/KP-${model}.bin`);
      const reports = controllerReports[controllerFirmware.upgradeStages];
      const refusal = !(isForThisModel && version) && { stage: reports[0]!.code, err: 1 };
      runUpgrade(
        reports,
        refusal,
        report => device.sendReport('ClientProducerToServer', { method: 'iap', ...report }),
        err => {
          if (err) return;
          controllerFirmware.state[controllerFirmware.modelPosition + 1] = version;
          (controllerFirmware.report ?? device.behaviour.reportStatus)();
        },
      );
    },
  };
}
