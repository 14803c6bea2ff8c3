/**
 * Runs a firmware upgrade, and finds out how it ends. Some devices report the result. For other devices, the upgrade is
 * complete when the reported version changes to the latest one. Most screens show an overlay during the upgrade.
 */
import { reaction } from 'mobx';

import { type Screen, observableState } from '../../../navigation/Screen';
import { startStopwatch } from '../../../platform/timers';
import { clamp } from '../../../shell/clamp';
import { t } from '../../../shell/i18n';
import { rollBackIfLost } from '../../../shell/links/optimisticUpdates';
import { mqttClient } from '../../../shell/links/mqtt';
import type { Report } from '../../../shell/links/report';
import type { DeviceRecord } from '../../record';
import type { BrokerLink } from '../link/BrokerLink';
import { parseNumber } from '../readings/parseNumber';
import { equalsCode } from '../readings/readings';
import {
  upgradeFailureText,
  isFailureReport,
  isUpToDate,
  olderUpgradeStages,
  upgradeSuccessCode,
  wifiUpgradeResultText,
  wifiUpgradeCommand,
} from './firmware';

/** The firmware that an upgrade replaces. */
export interface Firmware {
  /** The last reported version. `undefined`, empty or "--" before the first report. */
  getVersion: () => string | undefined;
  getLatestVersion: () => string | null | undefined;
  /** Asks the device to report its version. */
  queryVersion: () => void;
}

/**
 * Queries the version of a Wi-Fi module, in two ways. Each screen handles the reply to at least one of these queries.
 */
export function queryModuleVersion(mac: string): void {
  mqttClient.publish(`findisonline${mac}`, `{method: "isOnline", mac: "${mac}", commandContent: ""}`);
  mqttClient.publish(`ServerProducerToClient${mac}`, `{"method":"version","MAC":"${mac}"}`);
}

/** The firmware of the Wi-Fi module, for the main screen of a device. */
export const wifiModuleFirmware = (screen: {
  device: { macAddress: string; guJianBanBen?: string };
  state: { guJianVersion: string };
}): Firmware => ({
  getVersion: () => screen.state.guJianVersion,
  getLatestVersion: () => screen.device.guJianBanBen,
  queryVersion: () => queryModuleVersion(screen.device.macAddress),
});

/** How long a Wi-Fi module may report nothing during its upgrade, in ms. */
export const wifiUpgradeTimeout = 180_000;
/** How long a product may report nothing during its upgrade, in ms. */
export const productUpgradeTimeout = 300_000;
/** The shortest possible duration of an upgrade, in ms. Earlier reports are still about the old firmware. */
const minUpgradeTime = 3000;
/**
 * The shortest timeout after a reconnect, in ms. The last report of the upgrade may have been lost while the phone was
 * disconnected. So the app queries the version, and doesn't wait for the full timeout.
 */
const minTimeoutAfterReconnect = 10_000;
/** The longest timeout after a reconnect, in ms. */
const maxTimeoutAfterReconnect = 60_000;
/** How long a module needs to restart after an upgrade, in ms. Commands that are sent during that time are lost. */
const restartTime = 30_000;

const isKnownVersion = (version: string | undefined): version is string => Boolean(version) && version !== '--';

/**
 * - `done`, `failed`: the device has reported the result, or the new version.
 * - `silent`: the device hasn't reported a result in time. The upgrade can still end as `done` when the new version is
 *   reported.
 * - `lost`: the command didn't reach the device.
 */
export type UpgradeOutcome = 'done' | 'failed' | 'silent' | 'lost';

export interface WifiUpgradeOptions {
  /** Returns the command. `wifiUpgradeCommand` by default. */
  formatCommand?: (mac: string, url: string) => string;
  /** Whether an overlay is shown during the upgrade. Pass a text to show it on the overlay. `false` by default. */
  overlay?: boolean | string;
  /** Runs just before the command is sent. */
  onSend?: () => void;
  /**
   * Runs if the phone first had to reconnect to the broker. The command is then not sent. Without `retry`, it is sent
   * late.
   */
  retry?: () => void;
}

export class Upgrade {
  readonly state = observableState({
    /** Whether an upgrade, or the restart after it, is in progress. Another command would interrupt it. */
    isInProgress: false,
    /** Whether the overlay is shown. */
    isShengJiVisable: false,
    /** The text on the overlay. */
    shengJiTiShi: '',
    /**
     * Closes the overlay. Only set while the phone is disconnected from the broker. Otherwise, the user can't close it.
     */
    dismissOverlay: undefined as (() => void) | undefined,
  });
  /** The reported version when the upgrade started. */
  private versionAtStart: string | undefined;
  /** Returns the time since the upgrade started, in ms. */
  private timeSinceStart = startStopwatch();
  /** Returns the time since the device last reported progress, or since the start of the upgrade, in ms. */
  private timeSinceLastReport = this.timeSinceStart;
  private trackingCleanups: (() => void)[] = [];
  /** Cancels the running timeout, which waits for the device's next report, or for the restart of the module. */
  private cancelTimeout?: () => void;
  private readonly dismissOverlay = () => (this.state.isShengJiVisable = false);

  constructor(
    private readonly screen: Screen,
    private readonly firmware: Firmware,
    /** How long the device may report nothing, in ms. 0 means no timeout. */
    private readonly timeout: number | undefined = wifiUpgradeTimeout,
    private readonly onEnd: (outcome: UpgradeOutcome, text?: string) => void = (_, text) => screen.toast(text),
  ) {}

  /** Upgrades the Wi-Fi module of a device. */
  requestWifiUpgrade(
    link: BrokerLink,
    { macAddress, guJianDownLoadUrl: url }: Pick<DeviceRecord, 'macAddress' | 'guJianDownLoadUrl'>,
    { formatCommand = wifiUpgradeCommand, overlay, onSend, retry }: WifiUpgradeOptions = {},
  ): void {
    if (!url) return this.screen.toast(upgradeFailureText(undefined));
    const send = () => {
      // If the user has requested several upgrades while the phone was disconnected, send only one command.
      if (this.state.isInProgress) return;
      onSend?.();
      this.start(() => link.publish(`ServerProducerToClient${macAddress}`, formatCommand(macAddress, url)), overlay);
    };
    link.sendWhenConnected(send, { afterWaiting: retry });
  }

  /** Starts an upgrade. `send` must send the command. */
  start(send: () => void, overlay: WifiUpgradeOptions['overlay'] = false): void {
    Object.assign(this.state, {
      isShengJiVisable: overlay !== false,
      shengJiTiShi: typeof overlay === 'string' ? overlay : '',
    });
    this.trackProgress();
    this.startTimeout(this.timeout);
    const onLost = () => {
      if (this.state.isInProgress) this.finish('lost');
    };
    rollBackIfLost({ send, onLost });
  }

  /** Follows a running upgrade until it ends. Another phone may have started it. */
  trackProgress(): void {
    this.stopTracking();
    this.state.isInProgress = true;
    this.versionAtStart = this.firmware.getVersion();
    this.timeSinceStart = startStopwatch();
    this.timeSinceLastReport = this.timeSinceStart;
    const updateDismissButton = () => {
      this.state.dismissOverlay = mqttClient.isConnected() ? undefined : this.dismissOverlay;
    };
    this.trackingCleanups = [
      this.watchVersion(),
      this.screen.listen('mqttChongLian', () => this.onReconnected()),
      this.screen.runEvery(1000, updateDismissButton),
    ];
  }

  /** Ends the upgrade when the reported version changes from an older one to the latest one. */
  private watchVersion(): () => void {
    let previousVersion: string | undefined;
    const onVersion = (version: string | undefined) => {
      if (!isKnownVersion(version)) return;
      const wasOutdated = previousVersion !== undefined && !this.isLatest(previousVersion);
      const isUpgraded = wasOutdated && this.isLatest(version) && !this.hasJustStarted;
      previousVersion = version;
      if (isUpgraded) this.finish('done', wifiUpgradeResultText(upgradeSuccessCode));
    };
    return this.screen.addCleanup(reaction(this.firmware.getVersion, onVersion, { fireImmediately: true }));
  }

  private stopTracking(): void {
    this.cancelTimeout?.();
    const cleanups = this.trackingCleanups;
    this.trackingCleanups = [];
    for (const stopWatching of cleanups) stopWatching();
  }

  private get hasJustStarted(): boolean {
    return this.timeSinceStart() < minUpgradeTime;
  }

  private isLatest(version: string): boolean {
    const latest = this.firmware.getLatestVersion() ?? undefined;
    return isKnownVersion(latest) && isUpToDate(version, latest);
  }

  /** Queries the version after a reconnect, because the last report of the upgrade may have been lost. */
  private onReconnected(): void {
    // If the upgrade has just started, its command was waiting for this connection.
    if (this.hasJustStarted) return;
    if (this.timeout) {
      const remainingTime = this.timeout - this.timeSinceLastReport();
      this.startTimeout(clamp(remainingTime, minTimeoutAfterReconnect, maxTimeoutAfterReconnect));
    }
    this.firmware.queryVersion();
  }

  private startTimeout(ms: number | undefined): void {
    this.cancelTimeout?.();
    this.cancelTimeout = ms ? this.screen.startTimeout(ms, () => this.onTimeout()) : undefined;
  }

  private onTimeout(): void {
    if (this.state.isInProgress) this.finish('silent', t('SC1000168'));
  }

  /** Call this when the device reports progress. Stops the timeout until the next reconnect. */
  onProgress(): void {
    this.timeSinceLastReport = startStopwatch();
    this.cancelTimeout?.();
  }

  /** Ends the upgrade. By default, `text` is then shown as a toast. */
  finish(outcome: UpgradeOutcome, text?: string): void {
    // Keep tracking the version of a silent device, because the upgrade may still be successful.
    if (outcome === 'silent') this.cancelTimeout?.();
    else this.stopTracking();
    Object.assign(this.state, { isInProgress: false, isShengJiVisable: false });
    this.onEnd(outcome, text);
  }

  /**
   * Ends the upgrade with the result code that most Wi-Fi modules report. After a success, the module restarts, and the
   * upgrade still counts as in progress for 30 seconds.
   */
  applyResultCode(code: unknown): void {
    const isDone = equalsCode(code, upgradeSuccessCode);
    this.finish(isDone ? 'done' : 'failed', wifiUpgradeResultText(code));
    if (!isDone) return;
    this.state.isInProgress = true;
    this.cancelTimeout = this.screen.startTimeout(restartTime, () => (this.state.isInProgress = false));
  }

  /**
   * Call this when the module reports that it is online. The module has then restarted, so the upgrade is done. But if
   * it still reports the old version, it has only replied to a query, and the upgrade continues.
   */
  onModuleOnline(): void {
    const version = this.firmware.getVersion();
    if (!isKnownVersion(version) || version !== this.versionAtStart) this.finish('done');
  }

  /**
   * Call this for each message from a module that sends no messages during an upgrade. A message then means that the
   * upgrade has ended. If the module reports its version, the upgrade is only successful once this is the latest
   * version. Without a version, the upgrade counts as successful.
   */
  onModuleMessage(): void {
    if (!this.state.isInProgress || this.hasJustStarted) return;
    if (isKnownVersion(this.firmware.getVersion())) this.finish('silent');
    else this.applyResultCode(upgradeSuccessCode);
  }

  /**
   * Handles an "iap" report, which has the progress of a product's upgrade. Adds a line to the overlay, or ends the
   * upgrade. Returns whether the upgrade is complete.
   */
  applyStageReport(report: Report): boolean {
    const { texts, complete } = olderUpgradeStages;
    const code = parseNumber(report.code);
    if (isFailureReport(report)) {
      this.finish('failed', upgradeFailureText(report.err));
      return false;
    }
    if (code === complete) {
      this.finish('done');
      return true;
    }
    if (!this.state.isInProgress) return false;
    this.onProgress();
    this.startTimeout(this.timeout);
    const stageText = texts[code];
    if (stageText) this.state.shengJiTiShi += `\n${t(stageText)}`;
    return false;
  }
}
