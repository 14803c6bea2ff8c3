/**
 * Simulates firmware upgrades. The Wi-Fi module of a device and the controller behind it have separate firmware. An
 * upgrade takes some seconds, and tests can make it fail.
 */
import type { Device, CommandHandler } from '../device.mts';
import { toArray } from './ranges.mts';

/** `code` is the stage of the upgrade. `percent` counts in steps of 10 %: 4 means 40 %. */
type ProgressReport = { code: number; percent?: number; err: number };
type Failure = { stage: number; err: number };

/** Creates one report for each of these stages. */
const createProgressReports = (...codes: number[]) => codes.map((code): ProgressReport => ({ code, err: 0 }));
/** Creates the reports for a stage that shows its progress from 0 to 100 %. */
const createPercentReports = (code: number) =>
  Array.from({ length: 11 }, (_, percent): ProgressReport => ({ code, percent, err: 0 }));

/** The stages of an upgrade of the Wi-Fi module. */
const moduleStages = { downloading: 2, finished: 3, downloadFailed: 4 };
const moduleReports = [
  ...createPercentReports(moduleStages.downloading),
  ...createProgressReports(moduleStages.finished),
];
/**
 * The progress reports during an upgrade of the controller. The keys are the possible values of `upgradeStages`. With
 * "current", stage 4 writes the firmware, and stage 10 is the end. With "older", stage 7 is the end.
 */
const controllerReports = {
  current: [...createProgressReports(0, 1, 2, 3), ...createPercentReports(4), ...createProgressReports(5, 10)],
  older: createProgressReports(1, 2, 3, 4, 5, 6, 7),
};

/** Returns the code with which most devices report the result of an upgrade: 2 for success, or the error number. */
export const toUpgradeResult = (err: number) => err || 2;

/**
 * The result of an upgrade counts as its last stage. If a test lets the reports from a certain stage on get lost, the
 * result is always lost, too.
 */
const RESULT_STAGE = Number.MAX_VALUE;

/** Creates the handlers for firmware commands. Every device has these handlers. */
export function createFirmwareHandlers(device: Device): Record<string, CommandHandler> {
  let isRunning = false;
  let lostFromStage = Infinity;
  /** Runs `send`. If a test lets the reports of this stage get lost, everything that `send` sends is lost. */
  const sendUnlessLost = (stage: number, send: () => void) => {
    if (stage < lostFromStage) send();
    else device.runSilently(send);
  };

  /** Whether a test has paused upgrades at this report. */
  const isPausedAt = ({ code, percent }: ProgressReport) => {
    const pause = device.upgradeRestsAt;
    return pause?.stage === code && (pause.percent === undefined || pause.percent === percent);
  };

  /**
   * Sends the reports one after the other, and then calls `onEnd`. If the device can't use the firmware, the upgrade
   * fails with `firmwareError` at the first report. Otherwise, it only fails if a test has set `device.fail`.
   */
  const runUpgrade = (
    reports: ProgressReport[],
    firmwareError: Failure | undefined,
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
    /**
     * Reports the failure and ends the upgrade. If the failure has no error number, its stage counts as the error
     * number.
     */
    const failUpgrade = (report: ProgressReport, { stage, err }: Failure) => {
      sendReport({ ...report, code: stage, err });
      endUpgrade(err || stage);
    };

    const runStep = (index: number) => {
      // If the device goes offline, the upgrade ends without a result.
      if (!device.online) {
        isRunning = false;
        device.isUpgrading = false;
        return;
      }
      const report = reports[index]!;
      const isLast = index === reports.length - 1;
      if (firmwareError) return failUpgrade(report, firmwareError);
      const { fail } = device;
      // If the upgrade doesn't have the stage that the test has chosen, it fails at the end.
      if (fail && (fail.stage === report.code || isLast)) {
        device.fail = undefined;
        return failUpgrade(report, fail);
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

  /** Upgrades the Wi-Fi module. The upgrade fails if `url` isn't the URL of the latest firmware. */
  const upgradeModule = (
    url: unknown,
    sendProgress: (report: ProgressReport) => void,
    reportResult: (err: number) => void,
  ) => {
    if (!isRunning) device.isUpgrading = true;
    const isKnownFirmware = url === device.record.guJianDownLoadUrl;
    const firmwareError = isKnownFirmware ? undefined : { stage: moduleStages.downloadFailed, err: 0 };
    runUpgrade(moduleReports, firmwareError, sendProgress, err => {
      device.isUpgrading = !err;
      sendUnlessLost(RESULT_STAGE, () => reportResult(err));
      if (err) return;
      // The module restarts with the new firmware.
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
      const reportsProgress = !reportUpgradeResult || reportsUpgradeProgress;
      const sendProgress = (report: ProgressReport) => {
        if (reportsProgress) device.sendReport('ClientProducerToServer', { method: 'update', ...report });
      };
      const sendResult = (err: number) => {
        device.sendReport('returnupdate', { update: toUpgradeResult(err) });
        if (usesAddressFirstTopics) device.sendReport('/returnupdate', { update: toUpgradeResult(err) });
      };
      upgradeModule(codeurl ?? param, sendProgress, reportUpgradeResult ?? sendResult);
    },
    upload: ({ codeurl }) =>
      upgradeModule(
        codeurl,
        () => {},
        err => {
          device.sendReport('ClientProducerToServer', { method: 'upload', param: toUpgradeResult(err) });
          // The app's device list mistakes the `param` of this report for the device's status. So the device must send
          // its real status afterwards.
          device.behaviour.reportStatus();
        },
      ),
    download({ codeurl, param }) {
      const { controllerFirmware, reportStatus } = device.behaviour;
      if (!controllerFirmware) return;
      const { state, modelPosition, upgradeStages, report: reportVersion = reportStatus } = controllerFirmware;
      const [model, version] = toArray(param).map(Number);
      const isForThisModel = model === state[modelPosition] && String(codeurl).endsWith(`/firmware/KP-${model}.bin`);
      const reports = controllerReports[upgradeStages];
      const firmwareError = isForThisModel && version ? undefined : { stage: reports[0]!.code, err: 1 };
      runUpgrade(
        reports,
        firmwareError,
        report => device.sendReport('ClientProducerToServer', { method: 'iap', ...report }),
        err => {
          if (err) return;
          state[modelPosition + 1] = version;
          reportVersion();
        },
      );
    },
  };
}
