/** Plays rewarded videos, waits for the reward of each, and limits their number per day. */
import { type Screen, observableState } from '../../navigation/Screen';
import { appInBackground } from '../../platform/appState';
import { startStopwatch } from '../../platform/timers';
import { keyValue } from '../../platform/storage/keyValue';
import { AdPlacementConfig, AdSdkBridge, ORVIK_AD_EVENTS } from '../../shell/ads';
import { DateUtils } from '../../shell/dates';
import { t, type TextKey } from '../../shell/i18n';

export const maxVideosPerDay = 15;
/** How long a toast about a video or its reward is visible, in ms. */
export const toastDuration = 1800;
/**
 * How long to wait for the reward while a video is playing, in ms. Without a reward by then, the video counts as not
 * completed.
 */
const maxPlayTime = 60_000;
/** How long the reward can still arrive after the video has closed and the app is visible again, in ms. */
const rewardGracePeriod = 1200;
/**
 * The longest time until a starting video sends the app to the background, in ms. This happens on some phones. If the
 * app goes to the background later, the user has left it.
 */
const maxStartDelay = 3000;

/** The storage key for the number of videos watched today. */
const getTodayKey = () => `jilishipin_${DateUtils.formatDate(new Date(), 'yyyy-M-d')}`;

export interface RewardedVideoPlayerOptions {
  /** Returns the values that the ad network passes on to the back end with the reward. Runs before each video. */
  getVideoParams: () => [userId: string, extra: string];
  /** Runs when the user has earned a reward. */
  onReward: () => void;
}

export class RewardedVideoPlayer {
  readonly state = observableState({
    /**
     * The number of videos watched today on this phone, with any account and for any kind of credits. It is loaded only
     * once, so it isn't reset at midnight while the screen is open.
     */
    used: 0,
    phase: 'idle' as 'idle' | 'loading' | 'playing' | 'done',
  });
  /**
   * Stops listening for the reward of the current video. `undefined` while there is no video. Each video has its own
   * function, so that `handleWatchAd` can notice that its video has ended during an `await`.
   */
  private removeRewardListener?: () => void;
  private isAppActive = true;
  /** Returns the ms since the last video was started. */
  private timeSinceStart = () => 0;
  /**
   * Whether the video has put the app into the background. If so, the video has ended when the app returns to the
   * foreground.
   */
  private wasHiddenByVideo = false;
  private cancelRewardTimeout?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly options: RewardedVideoPlayerOptions,
  ) {}

  open(): void {
    void this.loadDailyUsed();
    this.screen.addCleanup(appInBackground.onChange(isInBackground => this.handleAppStateChange(!isInBackground)));
    this.screen.addCleanup(() => this.cleanUpVideo());
  }

  get remainingVideos(): number {
    return maxVideosPerDay - this.state.used;
  }

  get isRunning(): boolean {
    return this.state.phase === 'loading' || this.state.phase === 'playing';
  }

  private async loadDailyUsed() {
    const stored = await keyValue.get(getTodayKey()).catch(() => null);
    const storedCount = Number.parseInt(stored ?? '', 10) || 0;
    const used = Math.max(this.state.used, storedCount);
    this.state.used = Math.min(used, maxVideosPerDay);
  }

  /** Loads and shows a video. If that fails, initializes the ad network's module again and retries once. */
  async handleWatchAd(): Promise<void> {
    const available = await AdSdkBridge.isAvailable();
    if (this.isRunning || !this.screen.isOpen) return;
    if (!this.remainingVideos) return this.toast('JILISHIPIN今日次数已用完明天再来');
    if (!available) return this.toast('JILISHIPIN广告暂时不可用');

    const rewardListener = AdSdkBridge.addListener(ORVIK_AD_EVENTS.REWARD_VERIFY, () => this.handleRewardVerify());
    const removeRewardListener = () => rewardListener.remove();
    this.removeRewardListener = removeRewardListener;
    const isCurrent = () => this.removeRewardListener === removeRewardListener;
    const loadAndShow = async () => {
      if (isCurrent())
        await AdSdkBridge.loadRewardVideo(AdPlacementConfig.REWARD_VIDEO_ID, ...this.options.getVideoParams());
      this.timeSinceStart = startStopwatch();
      if (isCurrent()) await AdSdkBridge.showRewardVideo();
    };
    const retry = async () => {
      if (!isCurrent()) return;
      await AdSdkBridge.init(AdPlacementConfig.APP_ID);
      await loadAndShow();
    };
    this.state.phase = 'loading';
    try {
      await loadAndShow().catch(retry);
    } catch (error) {
      console.warn('[JiLiShiPin] 激励视频加载失败', error);
      if (isCurrent()) this.endWatchWithoutReward('JILISHIPIN广告加载失败');
    }
    if (!isCurrent()) return;
    this.state.phase = 'playing';
    this.startRewardTimeout(maxPlayTime);
  }

  private handleAppStateChange(isActive: boolean) {
    const hasLeft = this.isAppActive && !isActive;
    const hasReturned = !this.isAppActive && isActive;
    if (hasLeft) this.wasHiddenByVideo = this.timeSinceStart() < maxStartDelay;
    if (hasReturned && this.state.phase === 'playing') {
      // Either the video has just closed, or the user had left the app during the video and now watches the rest.
      this.startRewardTimeout(this.wasHiddenByVideo ? rewardGracePeriod : maxPlayTime);
    }
    this.isAppActive = isActive;
  }

  /** Ends the video without a reward, unless the reward arrives in time. */
  private startRewardTimeout(ms: number) {
    this.cancelRewardTimeout?.();
    this.cancelRewardTimeout = this.screen.startTimeout(ms, () => this.endWatchWithoutReward('JILISHIPIN未完整观看'));
  }

  /** Runs when the ad network confirms that the user has watched the video to its end. */
  private handleRewardVerify() {
    if (!this.removeRewardListener) return;
    this.cleanUpVideo();
    const used = Math.min(maxVideosPerDay, this.state.used + 1);
    Object.assign(this.state, { used, phase: 'done' });
    keyValue
      .set(getTodayKey(), String(used))
      .catch((error: unknown) => console.warn('[JiLiShiPin] 保存今日次数失败', error));
    this.options.onReward();
  }

  private endWatchWithoutReward(messageKey: TextKey) {
    this.cleanUpVideo();
    this.state.phase = 'idle';
    this.toast(messageKey);
  }

  private cleanUpVideo() {
    this.cancelRewardTimeout?.();
    this.removeRewardListener?.();
    this.removeRewardListener = undefined;
  }

  private toast(key: TextKey) {
    this.screen.toast(t(key), toastDuration);
  }
}
