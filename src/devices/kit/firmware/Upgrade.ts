/**
 * One upgrade, from the command to its end, which the device tells, or its version: one that was older at the command, and
 * has reached the newest since, is a success. A device's page or its settings page shows it; most cover themselves
 * meanwhile, and nobody can lift that.
 */
import { reaction } from 'mobx';

import { type Screen, watched } from '../../../navigation/Screen';
import { stopwatch } from '../../../platform/waiting';
import { clamp } from '../../../shell/clamp';
import { t } from '../../../shell/i18n';
import { ifLost } from '../../../shell/links/early';
import { mqttClient } from '../../../shell/links/mqtt';
import type { Report } from '../../../shell/links/report';
import type { DeviceRecord } from '../../record';
import type { DeviceLink } from '../line/DeviceLink';
import { numberOf } from '../readings/numberOf';
import { is } from '../readings/readings';
import { failureText, hasFailed, olderStages, wifiUpgradeResult, wifiUpgradeText } from './firmware';

/** What an upgrade renews, as its page knows it. */
export interface Firmware {
  /** As last reported; nothing or "--" before that. */
  version: () => string | undefined;
  latest: () => string | null | undefined;
  /** Has the device tell its version. */
  ask: () => void;
}

/** A Wi-Fi module tells its version in two ways, and each page listens to one of them at least. */
export function askModule(mac: string): void {
  mqttClient.publish(`findisonline${mac}`, `{method: "isOnline", mac: "${mac}", commandContent: ""}`, 1, false);
  mqttClient.publish(`ServerProducerToClient${mac}`, `{"method":"version","MAC":"${mac}"}`, 1, false);
}

/** The module of a device's own page. */
export const moduleOf = (page: {
  device: { macAddress: string; guJianBanBen?: string };
  state: { guJianVersion: string };
}): Firmware => ({
  version: () => page.state.guJianVersion,
  latest: () => page.device.guJianBanBen,
  ask: () => askModule(page.device.macAddress),
});

export const wifiUpgradeLimit = 180_000;
export const productUpgradeLimit = 300_000;
/** In ms. Nothing is loaded and started so quickly: what the device says until then speaks of the firmware that it had. */
const crossing = 3000;
/** The last report may be among what an outage has swallowed: the device is asked, and nobody waits the whole time for it. */
const answerTakes = 10_000;
const patienceAfterOutage = 60_000;
/** So long a module restarts with its new firmware, in which it would miss a further command. */
const restart = 30_000;

const isKnown = (version: string | undefined): version is string => Boolean(version) && version !== '--';
/** Only some devices, and only some entries of the back end, begin with a "V". */
const bare = (version: string) => version.replace(/^V/, '');

/**
 * "done" and "failed" are the device's own word, or its version's. "silent": it has said nothing for too long, and may still
 * bring the new version. "lost": the command never reached it.
 */
export type UpgradeEnd = 'done' | 'failed' | 'silent' | 'lost';

export interface UpgradeOrder {
  /** The command, where it is not the usual one. */
  text?: (mac: string, url: string) => string;
  /** Covers the page until the end. A text stands on the cover from the beginning, above the stages that the device reports. */
  cover?: boolean | string;
  /** Runs as the command goes out. */
  sending?: () => void;
  /** As in `DeviceLink.command`. */
  again?: () => void;
}

export class Upgrade {
  readonly state = watched({
    /** A further command would go into the middle of it. */
    isUnderWay: false,
    isShengJiVisable: false,
    shengJiTiShi: '',
    /** Takes the cover away, while the phone itself has no connection. */
    lift: undefined as (() => void) | undefined,
  });
  /** The version at the command. */
  private from: string | undefined;
  /** In ms: since the upgrade began, and since the device last told of it. */
  private age = stopwatch();
  private silence = this.age;
  private stopFollowing: (() => void)[] = [];
  /** For a word of the device, or for its restart. */
  private stopWaiting?: () => void;
  private readonly lift = () => (this.state.isShengJiVisable = false);

  constructor(
    private readonly screen: Screen,
    private readonly firmware: Firmware,
    /** How long the device may stay silent, after the command and after each report. Without it nobody gives up. */
    private readonly patience: number | undefined = wifiUpgradeLimit,
    private readonly tell: (how: UpgradeEnd, text?: string) => void = (_, text) => screen.toast(text),
  ) {}

  /** Asks a device to renew its Wi-Fi module. */
  request(
    link: DeviceLink,
    { macAddress, guJianDownLoadUrl: url }: Pick<DeviceRecord, 'macAddress' | 'guJianDownLoadUrl'>,
    { text = wifiUpgradeText, cover, sending, again }: UpgradeOrder = {},
  ): void {
    if (!url) return this.screen.toast(failureText(undefined));
    link.command(() => {
      // Asked for more than once while the line was down: it goes out once.
      if (this.state.isUnderWay) return;
      sending?.();
      this.begin(() => link.publish(`ServerProducerToClient${macAddress}`, text(macAddress, url)), cover);
    }, again);
  }

  /** `send` gives the command. */
  begin(send: () => void, cover: UpgradeOrder['cover'] = false): void {
    const shown = { isShengJiVisable: cover !== false, shengJiTiShi: typeof cover === 'string' ? cover : '' };
    Object.assign(this.state, shown);
    this.follow();
    this.waitFor(this.patience);
    ifLost(() => this.state.isUnderWay && this.end('lost'), send);
  }

  /** Also one that was started elsewhere, and of which the device tells. */
  follow(): void {
    this.unfollow();
    this.state.isUnderWay = true;
    this.from = this.firmware.version();
    this.age = this.silence = stopwatch();
    let before: string | undefined;
    const hear = (version: string | undefined) => {
      if (!isKnown(version)) return;
      const isRenewed = before !== undefined && !this.isLatest(before) && this.isLatest(version) && !this.isCrossing;
      before = version;
      if (isRenewed) this.end('done', wifiUpgradeResult(2));
    };
    this.stopFollowing = [
      this.screen.own(reaction(this.firmware.version, hear, { fireImmediately: true })),
      this.screen.listen('mqttChongLian', () => this.lineIsBack()),
      this.screen.every(1000, () => (this.state.lift = mqttClient.isConnected() ? undefined : this.lift)),
    ];
  }

  private unfollow(): void {
    this.stopWaiting?.();
    for (const stop of this.stopFollowing.splice(0)) stop();
  }

  private get isCrossing(): boolean {
    return this.age() < crossing;
  }

  private isLatest(version: string): boolean {
    const latest = this.firmware.latest() ?? undefined;
    return isKnown(latest) && bare(version) >= bare(latest);
  }

  /** The command itself may have waited for this connection. */
  private lineIsBack(): void {
    if (this.isCrossing) return;
    if (this.patience) this.waitFor(clamp(this.patience - this.silence(), answerTakes, patienceAfterOutage));
    this.firmware.ask();
  }

  private waitFor(ms: number | undefined): void {
    this.stopWaiting?.();
    this.stopWaiting = ms ? this.screen.limit(ms, () => this.gaveUp()) : undefined;
  }

  private gaveUp(): void {
    if (this.state.isUnderWay) this.end('silent', t('SC1000168'));
  }

  /** The device has told of it: until an outage nobody gives up any more. */
  heard(): void {
    this.silence = stopwatch();
    this.stopWaiting?.();
  }

  end(how: UpgradeEnd, text?: string): void {
    if (how === 'silent') this.stopWaiting?.();
    else this.unfollow();
    Object.assign(this.state, { isUnderWay: false, isShengJiVisable: false });
    this.tell(how, text);
  }

  /** How it went, in the number that most Wi-Fi modules have for it. After a success the module restarts. */
  result(code: unknown): void {
    const isDone = is(code, 2);
    this.end(isDone ? 'done' : 'failed', wifiUpgradeResult(code));
    if (!isDone) return;
    this.state.isUnderWay = true;
    this.stopWaiting = this.screen.limit(restart, () => (this.state.isUnderWay = false));
  }

  /** The module is online: back from its restart, unless it has only answered somebody, with the version that it had. */
  online(): void {
    const version = this.firmware.version();
    if (!isKnown(version) || version !== this.from) this.end('done');
  }

  /** A module that is silent while it loads speaks again. How it went is for its version to say, if it tells one. */
  spoke(): void {
    if (!this.state.isUnderWay || this.isCrossing) return;
    if (isKnown(this.firmware.version())) this.end('silent');
    else this.result(2);
  }

  /** Takes an "iap" report: one more line on the cover, or its end. Tells whether the upgrade is complete. */
  stage(report: Report): boolean {
    const { texts, complete } = olderStages;
    const code = numberOf(report.code);
    const text = texts[code];
    const failed = hasFailed(report);
    if (failed) this.end('failed', failureText(report.err));
    else if (code === complete) this.end('done');
    else if (this.state.isUnderWay) {
      this.heard();
      this.waitFor(this.patience);
      if (text) this.state.shengJiTiShi += `\n${t(text)}`;
    }
    return !failed && code === complete;
  }
}
