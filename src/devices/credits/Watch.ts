/** One rewarded video after the other, from the tap to the reward, and how many this phone has had today. */
import { type Screen, observableState } from '../../navigation/Screen';
import { appInBackground } from '../../platform/appState';
import { stopwatch } from '../../platform/timers';
import { keyValue } from '../../platform/storage/keyValue';
import { AdPlacementConfig, AdSdkBridge, ORVIK_AD_EVENTS } from '../../shell/ads';
import { DateUtils } from '../../shell/dates';
import { t, type TextKey } from '../../shell/i18n';

export const dailyCap = 15;
export const toastTime = 1800;
const maxWatchTime = 60_000;
/** The reward may be told a moment after the app is back in front. */
const rewardGracePeriod = 1200;
/** In ms: a video that lies above the app takes it out of sight as it begins. */
const maxStartDelay = 3000;

const getTodayKey = () => `jilishipin_${DateUtils.formatDate(new Date(), 'yyyy-M-d')}`;

export interface WatchOptions {
  /** What goes to the ad network; made anew for every load. */
  getVideoParams: () => [userId: string, extra: string];
  onReward: () => void;
}

export class Watch {
  readonly state = observableState({
    /** For all accounts and both kinds of credit. Read once: it stays over midnight. */
    used: 0,
    phase: 'idle' as 'idle' | 'loading' | 'playing' | 'done',
  });
  /** The watch under way, as all that ends with it. Each late step looks whether this is still its own. */
  private currentCleanups?: (() => void)[];
  private isAppActive = true;
  /** How long the video has been on, and whether the app's return is its end. */
  private timeSinceStart = () => 0;
  private endsWithReturn = false;
  private stopWaiting?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly options: WatchOptions,
  ) {}

  open(): void {
    void this.loadDailyUsed();
    this.screen.addCleanup(appInBackground.onChange(isOut => this.handleAppStateChange(!isOut)));
    this.screen.addCleanup(() => this.end());
  }

  get remain(): number {
    return dailyCap - this.state.used;
  }

  get isRunning(): boolean {
    return this.state.phase === 'loading' || this.state.phase === 'playing';
  }

  private async loadDailyUsed() {
    const stored = await keyValue.get(getTodayKey()).catch(() => null);
    this.state.used = Math.min(dailyCap, Math.max(this.state.used, Number.parseInt(stored ?? '', 10) || 0));
  }

  async handleWatchAd(): Promise<void> {
    const available = await AdSdkBridge.isAvailable();
    if (this.isRunning || !this.screen.isOpen) return;
    if (!this.remain) return this.toast('JILISHIPIN今日次数已用完明天再来');
    if (!available) return this.toast('JILISHIPIN广告暂时不可用');

    const rewardListener = AdSdkBridge.addListener(ORVIK_AD_EVENTS.REWARD_VERIFY, () => this.handleRewardVerify());
    const cleanups = (this.currentCleanups = [() => rewardListener.remove()]);
    const isCurrent = () => this.currentCleanups === cleanups;
    const play = async () => {
      if (isCurrent())
        await AdSdkBridge.loadRewardVideo(AdPlacementConfig.REWARD_VIDEO_ID, ...this.options.getVideoParams());
      this.timeSinceStart = stopwatch();
      if (isCurrent()) await AdSdkBridge.showRewardVideo();
    };
    this.state.phase = 'loading';
    try {
      await play().catch(() => (isCurrent() ? AdSdkBridge.init(AdPlacementConfig.APP_ID).then(play) : undefined));
    } catch (error) {
      console.warn('[JiLiShiPin] 激励视频加载失败', error);
      if (isCurrent()) this.endWatchWithoutReward('JILISHIPIN广告加载失败');
    }
    if (!isCurrent()) return;
    this.state.phase = 'playing';
    this.endUnrewardedAfter(maxWatchTime);
  }

  private handleAppStateChange(isActive: boolean) {
    if (!isActive && this.isAppActive) this.endsWithReturn = this.timeSinceStart() < maxStartDelay;
    // Who has left in the middle of a video sees the rest of it.
    else if (isActive && !this.isAppActive && this.state.phase === 'playing')
      this.endUnrewardedAfter(this.endsWithReturn ? rewardGracePeriod : maxWatchTime);
    this.isAppActive = isActive;
  }

  private endUnrewardedAfter(ms: number) {
    this.stopWaiting?.();
    this.stopWaiting = this.screen.timeout(ms, () => this.endWatchWithoutReward('JILISHIPIN未完整观看'));
  }

  private handleRewardVerify() {
    if (!this.currentCleanups) return;
    this.end();
    const used = Math.min(dailyCap, this.state.used + 1);
    Object.assign(this.state, { used, phase: 'done' });
    keyValue
      .set(getTodayKey(), String(used))
      .catch((error: unknown) => console.warn('[JiLiShiPin] 保存今日次数失败', error));
    this.options.onReward();
  }

  private endWatchWithoutReward(messageKey: TextKey) {
    this.end();
    this.state.phase = 'idle';
    this.toast(messageKey);
  }

  private end() {
    this.stopWaiting?.();
    for (const stop of this.currentCleanups ?? []) stop();
    this.currentCleanups = undefined;
  }

  private toast(key: TextKey) {
    this.screen.toast(t(key), toastTime);
  }
}
