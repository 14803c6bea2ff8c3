/**
 * How an upgrade ends when the device's own word of it is lost: its version tells. One that was older when the command went
 * out, and has reached the newest since, is a success.
 */
import { reaction } from 'mobx';

import type { Screen } from '../../../navigation/Screen';
import { mqttClient } from '../../../shell/links/mqtt';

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

/** In ms. Nothing is loaded and started so quickly: what the device says until then speaks of the firmware that it had. */
const crossing = 3000;
/** The last report may be among what an outage has swallowed, so nobody waits the whole time for it. */
const patienceAfterOutage = 60_000;

export const isKnown = (version: string | undefined): version is string => Boolean(version) && version !== '--';
/** Only some devices, and only some entries of the back end, begin with a "V". */
const bare = (version: string) => version.replace(/^V/, '');

export class UpgradeEnd {
  private stops: (() => void)[] = [];
  private stopWaiting?: () => void;
  private isFollowing = false;

  constructor(
    private readonly screen: Screen,
    private readonly firmware: Firmware,
    private readonly ends: {
      renewed: () => void;
      /** The device has said nothing for too long. It may still bring the new version later. */
      silent?: () => void;
    },
  ) {}

  /** The command goes out, or the device tells of an upgrade that was started elsewhere. */
  begin(): void {
    this.over();
    this.stops.push(this.screen.later(crossing, () => this.follow()));
  }

  /** What is heard now was said before the device knew of the upgrade. */
  get isCrossing(): boolean {
    return !this.isFollowing;
  }

  private follow(): void {
    const { screen, firmware, ends } = this;
    this.isFollowing = true;
    let before: string | undefined;
    const hear = (version: string | undefined) => {
      if (!isKnown(version)) return;
      if (before !== undefined && !this.isLatest(before) && this.isLatest(version)) ends.renewed();
      before = version;
    };
    this.stops.push(
      screen.own(reaction(firmware.version, hear, { fireImmediately: true })),
      screen.listen('mqttChongLian', () => {
        if (ends.silent) this.waitFor(patienceAfterOutage);
        firmware.ask();
      }),
    );
  }

  private isLatest(version: string): boolean {
    const latest = this.firmware.latest() ?? undefined;
    return isKnown(latest) && bare(version) >= bare(latest);
  }

  /** From now on the device may be silent for so many ms. */
  waitFor(ms: number): void {
    this.heard();
    this.stopWaiting = this.screen.later(ms, () => this.ends.silent?.());
  }

  heard(): void {
    this.stopWaiting?.();
  }

  /** The device has said how it went. */
  over(): void {
    this.heard();
    this.isFollowing = false;
    for (const stop of this.stops.splice(0)) stop();
  }
}
