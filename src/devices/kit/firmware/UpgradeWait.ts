/** An upgrade that a device's page or its settings page waits for. Most cover themselves meanwhile, and nobody can lift that. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { ifLost } from '../../../shell/links/early';
import type { Report } from '../../../shell/links/report';
import type { DeviceRecord } from '../../record';
import type { DeviceLink } from '../line/DeviceLink';
import { numberOf } from '../readings/numberOf';
import { is } from '../readings/readings';
import { failureText, hasFailed, olderStages, wifiUpgradeResult, wifiUpgradeText } from './firmware';
import { type Firmware, isKnown, UpgradeEnd } from './UpgradeEnd';

export const wifiUpgradeLimit = 180_000;
export const productUpgradeLimit = 300_000;

/** So long a module restarts with its new firmware, in which it would miss a further command. */
const restart = 30_000;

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

export class UpgradeWait {
  readonly state = watched({
    /** A further command would go into the middle of it. */
    isUnderWay: false,
    isShengJiVisable: false,
    shengJiTiShi: '',
  });
  private readonly end: UpgradeEnd;
  /** The version at the command. */
  private from: string | undefined;
  private stopRestart?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly firmware: Firmware,
    /** How long the device may stay silent, after the command and after each report. */
    private readonly limit = wifiUpgradeLimit,
  ) {
    this.end = new UpgradeEnd(screen, firmware, {
      renewed: () => this.over(wifiUpgradeResult(2)),
      silent: () => this.timeOut(),
    });
  }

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

  /** `send` gives the command. One that is lost has begun nothing. */
  begin(send: () => void, cover: UpgradeOrder['cover'] = false): void {
    const shown = { isShengJiVisable: cover !== false, shengJiTiShi: typeof cover === 'string' ? cover : '' };
    Object.assign(this.state, { isUnderWay: true, ...shown });
    this.from = this.firmware.version();
    this.stopRestart?.();
    this.end.begin();
    this.end.waitFor(this.limit);
    ifLost(() => this.lower(), send);
  }

  /** Nobody waits any longer. Should the device bring the new version after all, that is still told. */
  private lower(): void {
    this.end.heard();
    Object.assign(this.state, { isUnderWay: false, isShengJiVisable: false });
  }

  private timeOut(): void {
    if (!this.state.isUnderWay) return;
    this.lower();
    this.screen.toast(t('SC1000168'));
  }

  /** The device has said how it went, and restarts if that was well. */
  over(toast?: string, restarts = false): void {
    this.end.over();
    this.lower();
    this.screen.toast(toast);
    if (!restarts) return;
    this.state.isUnderWay = true;
    this.stopRestart = this.screen.later(restart, () => (this.state.isUnderWay = false));
  }

  /** The same in the number that most Wi-Fi modules have for it. */
  result(code: unknown): void {
    this.over(wifiUpgradeResult(code), is(code, 2));
  }

  /** The module is online: back from its restart, unless it has only answered somebody, with the version that it had. */
  online(): void {
    const version = this.firmware.version();
    if (!isKnown(version) || version !== this.from) this.over();
  }

  /** A module that is silent while it loads speaks again. How it went is for its version to say, if it tells one. */
  spoke(): void {
    if (!this.state.isUnderWay || this.end.isCrossing) return;
    if (isKnown(this.firmware.version())) this.lower();
    else this.result(2);
  }

  /** Takes an "iap" report: one more line on the cover, or its end. Tells whether the upgrade is complete. */
  stage(report: Report): boolean {
    const { texts, complete } = olderStages;
    const code = numberOf(report.code);
    const text = texts[code];
    const failed = hasFailed(report);
    if (failed || code === complete) this.over(failed ? failureText(report.err) : undefined);
    else if (this.state.isUnderWay) {
      this.end.waitFor(this.limit);
      if (text) this.state.shengJiTiShi += `\n${t(text)}`;
    }
    return !failed && code === complete;
  }
}
