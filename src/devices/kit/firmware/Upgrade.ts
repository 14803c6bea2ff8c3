/**
 * One upgrade, from the command to its end, which the device tells, or its version: one that was older at the command, and
 * has reached the newest since, is a success. A device's page or its settings page shows it; most cover themselves
 * meanwhile, and nobody can lift that.
 */
import { reaction } from 'mobx';

import { type Screen, observableState } from '../../../navigation/Screen';
import { stopwatch } from '../../../platform/timers';
import { clamp } from '../../../shell/clamp';
import { t } from '../../../shell/i18n';
import { rollBackIfLost } from '../../../shell/links/optimistic';
import { mqttClient } from '../../../shell/links/mqtt';
import type { Report } from '../../../shell/links/report';
import type { DeviceRecord } from '../../record';
import type { DeviceLink } from '../link/DeviceLink';
import { numberOf } from '../readings/numberOf';
import { isCode } from '../readings/readings';
import { failureText, hasFailed, olderUpgradeStages, wifiUpgradeResult, wifiUpgradeCommand } from './firmware';

/** What an upgrade renews, as its page knows it. */
export interface Firmware {
  /** As last reported; nothing or "--" before that. */
  version: () => string | undefined;
  latest: () => string | null | undefined;
  /** Has the device tell its version. */
  queryVersion: () => void;
}

/** A Wi-Fi module tells its version in two ways, and each page listens to one of them at least. */
export function queryModuleVersion(mac: string): void {
  mqttClient.publish(`findisonline${mac}`, `{method: "isOnline", mac: "${mac}", commandContent: ""}`, 1, false);
  mqttClient.publish(`ServerProducerToClient${mac}`, `{"method":"version","MAC":"${mac}"}`, 1, false);
}

/** The module of a device's own page. */
export const wifiModuleFirmware = (page: {
  device: { macAddress: string; guJianBanBen?: string };
  state: { guJianVersion: string };
}): Firmware => ({
  version: () => page.state.guJianVersion,
  latest: () => page.device.guJianBanBen,
  queryVersion: () => queryModuleVersion(page.device.macAddress),
});

export const wifiUpgradeTimeout = 180_000;
export const productUpgradeTimeout = 300_000;
/** In ms. Nothing is loaded and started so quickly: what the device says until then speaks of the firmware that it had. */
const minUpgradeTime = 3000;
/** The last report may be among what an outage has swallowed: the device is asked, and nobody waits the whole time for it. */
const answerTimeout = 10_000;
const maxTimeoutAfterOutage = 60_000;
/** So long a module restarts with its new firmware, in which it would miss a further command. */
const restartTime = 30_000;

const isKnown = (version: string | undefined): version is string => Boolean(version) && version !== '--';
/** Only some devices, and only some entries of the back end, begin with a "V". */
const withoutV = (version: string) => version.replace(/^V/, '');

/**
 * "done" and "failed" are the device's own word, or its version's. "silent": it has said nothing for too long, and may still
 * bring the new version. "lost": the command never reached it.
 */
export type UpgradeOutcome = 'done' | 'failed' | 'silent' | 'lost';

export interface UpgradeRequest {
  /** The command, where it is not the usual one. */
  formatCommand?: (mac: string, url: string) => string;
  /** Covers the page until the end. A text stands on the cover from the beginning, above the stages that the device reports. */
  overlay?: boolean | string;
  /** Runs as the command goes out. */
  onSend?: () => void;
  /** As in `DeviceLink.command`. */
  retry?: () => void;
}

export class Upgrade {
  readonly state = observableState({
    /** A further command would go into the middle of it. */
    isUnderWay: false,
    isShengJiVisable: false,
    shengJiTiShi: '',
    /** Takes the cover away, while the phone itself has no connection. */
    dismissOverlay: undefined as (() => void) | undefined,
  });
  /** The version at the command. */
  private versionAtStart: string | undefined;
  /** In ms: since the upgrade began, and since the device last told of it. */
  private timeSinceStart = stopwatch();
  private timeSinceLastReport = this.timeSinceStart;
  private trackingCleanups: (() => void)[] = [];
  /** For a word of the device, or for its restart. */
  private cancelTimeout?: () => void;
  private readonly dismissOverlay = () => (this.state.isShengJiVisable = false);

  constructor(
    private readonly screen: Screen,
    private readonly firmware: Firmware,
    /** How long the device may stay silent, after the command and after each report. Without it nobody gives up. */
    private readonly timeout: number | undefined = wifiUpgradeTimeout,
    private readonly onEnd: (outcome: UpgradeOutcome, text?: string) => void = (_, text) => screen.toast(text),
  ) {}

  /** Asks a device to renew its Wi-Fi module. */
  request(
    link: DeviceLink,
    { macAddress, guJianDownLoadUrl: url }: Pick<DeviceRecord, 'macAddress' | 'guJianDownLoadUrl'>,
    { formatCommand = wifiUpgradeCommand, overlay, onSend, retry }: UpgradeRequest = {},
  ): void {
    if (!url) return this.screen.toast(failureText(undefined));
    link.command(() => {
      // Asked for more than once while the line was down: it goes out once.
      if (this.state.isUnderWay) return;
      onSend?.();
      this.start(() => link.publish(`ServerProducerToClient${macAddress}`, formatCommand(macAddress, url)), overlay);
    }, retry);
  }

  /** `send` gives the command. */
  start(send: () => void, overlay: UpgradeRequest['overlay'] = false): void {
    const overlayState = {
      isShengJiVisable: overlay !== false,
      shengJiTiShi: typeof overlay === 'string' ? overlay : '',
    };
    Object.assign(this.state, overlayState);
    this.trackProgress();
    this.startTimeout(this.timeout);
    rollBackIfLost(() => this.state.isUnderWay && this.finish('lost'), send);
  }

  /** Also one that was started elsewhere, and of which the device tells. */
  trackProgress(): void {
    this.stopTracking();
    this.state.isUnderWay = true;
    this.versionAtStart = this.firmware.version();
    this.timeSinceStart = this.timeSinceLastReport = stopwatch();
    let previousVersion: string | undefined;
    const onVersion = (version: string | undefined) => {
      if (!isKnown(version)) return;
      const isRenewed =
        previousVersion !== undefined &&
        !this.isLatest(previousVersion) &&
        this.isLatest(version) &&
        !this.hasJustStarted;
      previousVersion = version;
      if (isRenewed) this.finish('done', wifiUpgradeResult(2));
    };
    this.trackingCleanups = [
      this.screen.addCleanup(reaction(this.firmware.version, onVersion, { fireImmediately: true })),
      this.screen.listen('mqttChongLian', () => this.onReconnected()),
      this.screen.runEvery(
        1000,
        () => (this.state.dismissOverlay = mqttClient.isConnected() ? undefined : this.dismissOverlay),
      ),
    ];
  }

  private stopTracking(): void {
    this.cancelTimeout?.();
    for (const stop of this.trackingCleanups.splice(0)) stop();
  }

  private get hasJustStarted(): boolean {
    return this.timeSinceStart() < minUpgradeTime;
  }

  private isLatest(version: string): boolean {
    const latest = this.firmware.latest() ?? undefined;
    return isKnown(latest) && withoutV(version) >= withoutV(latest);
  }

  /** The command itself may have waited for this connection. */
  private onReconnected(): void {
    if (this.hasJustStarted) return;
    if (this.timeout)
      this.startTimeout(clamp(this.timeout - this.timeSinceLastReport(), answerTimeout, maxTimeoutAfterOutage));
    this.firmware.queryVersion();
  }

  private startTimeout(ms: number | undefined): void {
    this.cancelTimeout?.();
    this.cancelTimeout = ms ? this.screen.timeout(ms, () => this.onTimeout()) : undefined;
  }

  private onTimeout(): void {
    if (this.state.isUnderWay) this.finish('silent', t('SC1000168'));
  }

  /** The device has told of it: until an outage nobody gives up any more. */
  onProgress(): void {
    this.timeSinceLastReport = stopwatch();
    this.cancelTimeout?.();
  }

  finish(outcome: UpgradeOutcome, text?: string): void {
    if (outcome === 'silent') this.cancelTimeout?.();
    else this.stopTracking();
    Object.assign(this.state, { isUnderWay: false, isShengJiVisable: false });
    this.onEnd(outcome, text);
  }

  /** How it went, in the number that most Wi-Fi modules have for it. After a success the module restarts. */
  applyResult(code: unknown): void {
    const isDone = isCode(code, 2);
    this.finish(isDone ? 'done' : 'failed', wifiUpgradeResult(code));
    if (!isDone) return;
    this.state.isUnderWay = true;
    this.cancelTimeout = this.screen.timeout(restartTime, () => (this.state.isUnderWay = false));
  }

  /** The module is online: back from its restart, unless it has only answered somebody, with the version that it had. */
  onModuleOnline(): void {
    const version = this.firmware.version();
    if (!isKnown(version) || version !== this.versionAtStart) this.finish('done');
  }

  /** A module that is silent while it loads speaks again. How it went is for its version to say, if it tells one. */
  onModuleMessage(): void {
    if (!this.state.isUnderWay || this.hasJustStarted) return;
    if (isKnown(this.firmware.version())) this.finish('silent');
    else this.applyResult(2);
  }

  /** Takes an "iap" report: one more line on the cover, or its end. Tells whether the upgrade is complete. */
  applyStage(report: Report): boolean {
    const { texts, complete } = olderUpgradeStages;
    const code = numberOf(report.code);
    const text = texts[code];
    const isFailure = hasFailed(report);
    if (isFailure) this.finish('failed', failureText(report.err));
    else if (code === complete) this.finish('done');
    else if (this.state.isUnderWay) {
      this.onProgress();
      this.startTimeout(this.timeout);
      if (text) this.state.shengJiTiShi += `\n${t(text)}`;
    }
    return !isFailure && code === complete;
  }
}
