/**
 * The screen on which users earn credits for a product series by watching videos. The ad network reports each reward to
 * the back end, which adds the credits. The app only counts the videos.
 */
import { SHA256 } from 'crypto-es';

import { Screen, observableState } from '../../navigation/Screen';
import { AdPlacementConfig, AdSdkBridge } from '../../shell/ads';
import { emit, reloadDeviceList } from '../../shell/events';
import { globals } from '../../shell/globals';
import { t, type TextKey } from '../../shell/i18n';
import { fillPlaceholders } from './fillPlaceholders';
import { toastDuration, RewardedVideoPlayer } from './RewardedVideoPlayer';

interface Reward {
  /** The number of credits for each video. */
  REWARD_PER_AD: number;
  /** The name of this kind of credits. */
  name?: TextKey;
  /** The credits for one video, such as "10 WeChat alerts". */
  amount: TextKey;
  /** The name of the product series' balance, to which the credits are added. */
  series: TextKey;
  /** Shown after the first reward of the day, with the number of credits earned. */
  credited: TextKey;
  /** Shown before the first reward of the day. */
  pending: TextKey;
}

const logTexts = {
  amount: 'JILISHIPIN数量日志额度',
  credited: 'JILISHIPIN日志已计入',
  pending: 'JILISHIPIN日志自动计入',
} as const;

/** By the route parameter `jiLiType`. */
const rewards = new Map<unknown, Reward>([
  ['RZ', { REWARD_PER_AD: 1000, name: 'JILISHIPIN日志上传条数', series: 'JILISHIPIN产品系列日志额度', ...logTexts }],
  [
    'WXTZ',
    {
      REWARD_PER_AD: 10,
      name: 'JILISHIPIN微信告警通知次数',
      series: 'JILISHIPIN产品系列微信告警通知',
      amount: 'JILISHIPIN数量微信告警额度',
      credited: 'JILISHIPIN微信已计入',
      pending: 'JILISHIPIN微信自动计入',
    },
  ],
]);
/** For an unknown `jiLiType`. */
const noReward: Reward = { REWARD_PER_AD: 0, series: 'JILISHIPIN产品系列', ...logTexts };

/** A digest of the sign-in token. The back end can find the account by it, but the ad network can't sign in with it. */
function getUserId(): string {
  if (!globals.headerToken) return '';
  return SHA256(globals.headerToken).toString();
}

interface RewardedVideoParams {
  /** The kind of credits to earn: "RZ" for logs, "WXTZ" for WeChat notices. */
  jiLiType: string;
  productBusinessId: string;
}

export class RewardedVideo extends Screen<RewardedVideoParams> {
  readonly reward = rewards.get(this.params.jiLiType) ?? noReward;
  readonly state = observableState({
    /** Whether the initialization of the ad network's module is complete, even if it failed. */
    sdkReady: false,
    /** Whether the user hasn't closed the ad at the top of the screen. */
    bannerVisible: true,
  });
  readonly player = new RewardedVideoPlayer(this, {
    getVideoParams: () => [getUserId(), this.getExtraData()],
    onReward: () => {
      emit('refGouMaiPinCi');
      this.toast(fillPlaceholders('JILISHIPIN奖励已到账加', { n: this.reward.REWARD_PER_AD }), toastDuration);
    },
  });

  protected override onOpen() {
    void this.ensureSdk();
    this.player.open();
  }

  protected override onClose() {
    reloadDeviceList();
  }

  /** Initializes the ad network's module. */
  private async ensureSdk() {
    const { APP_ID } = AdPlacementConfig;
    try {
      if (await AdSdkBridge.isAvailable()) {
        const isInitialized = await AdSdkBridge.init(APP_ID);
        console.info('[JiLiShiPin] Orvik init ok =', isInitialized, ' appId =', APP_ID);
      }
    } catch (error) {
      console.warn('[JiLiShiPin] Orvik SDK 初始化失败', error);
    }
    this.state.sdkReady = true;
  }

  /** The ad network sends this text to the back end with each reward. */
  private getExtraData(): string {
    const { productBusinessId, jiLiType } = this.params;
    return JSON.stringify({ productBusinessId, jiLiType, source: 'jilishipin', userId: getUserId(), ts: Date.now() });
  }

  /** The text of the button that starts a video ("call to action"). */
  getCtaText(): string {
    const { phase } = this.player.state;
    if (phase === 'loading') return t('JILISHIPIN广告加载中');
    if (phase === 'playing') return t('JILISHIPIN广告播放中');
    if (!this.player.remainingVideos) return t('JILISHIPIN今日次数已用完');
    if (phase === 'done') return fillPlaceholders('JILISHIPIN再看一次', { n: this.reward.REWARD_PER_AD });
    return t('JILISHIPIN立即观看广告视频');
  }

  handleBannerClose() {
    this.state.bannerVisible = false;
  }
}
