/** Credits for a product series, earned by watching videos. The ad network tells the back end; the app only counts. */
import { SHA256 } from 'crypto-es';

import { Screen, observableState } from '../../navigation/Screen';
import { AdPlacementConfig, AdSdkBridge } from '../../shell/ads';
import { emit } from '../../shell/events';
import { globals } from '../../shell/globals';
import { t, type TextKey } from '../../shell/i18n';
import { fillPlaceholders } from './fillPlaceholders';
import { toastTime, Watch } from './Watch';

interface Reward {
  /** Credits for each video. */
  REWARD_PER_AD: number;
  name?: TextKey;
  amount: TextKey;
  series: TextKey;
  credited: TextKey;
  pending: TextKey;
}

const logTexts = {
  amount: 'JILISHIPIN数量日志额度',
  credited: 'JILISHIPIN日志已计入',
  pending: 'JILISHIPIN日志自动计入',
} as const;

/** By `jiLiType`. */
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
const noReward: Reward = { REWARD_PER_AD: 0, series: 'JILISHIPIN产品系列', ...logTexts };

/** The back end knows its tokens and can tell the account by the digest; the ad network can do nothing with it. */
const getUserId = (): string => globals.headerToken && SHA256(globals.headerToken).toString();

export class RewardedVideo extends Screen<{ jiLiType: string; productBusinessId: string }> {
  readonly reward = rewards.get(this.params.jiLiType) ?? noReward;
  readonly state = observableState({
    /** The ad network's start has ended, well or not. */
    sdkReady: false,
    bannerVisible: true,
  });
  readonly watch = new Watch(this, {
    getVideoParams: () => [getUserId(), this.getExtraData()],
    onReward: () => {
      emit('refGouMaiPinCi');
      this.toast(fillPlaceholders('JILISHIPIN奖励已到账加', { n: this.reward.REWARD_PER_AD }), toastTime);
    },
  });

  protected override onOpen() {
    void this.ensureSdk();
    this.watch.open();
  }

  protected override onClose() {
    emit('refSheBeiFenLei');
  }

  private async ensureSdk() {
    const { APP_ID } = AdPlacementConfig;
    try {
      if (await AdSdkBridge.isAvailable())
        console.info('[JiLiShiPin] Orvik init ok =', await AdSdkBridge.init(APP_ID), ' appId =', APP_ID);
    } catch (error) {
      console.warn('[JiLiShiPin] Orvik SDK 初始化失败', error);
    }
    this.state.sdkReady = true;
  }

  private getExtraData(): string {
    const { productBusinessId, jiLiType } = this.params;
    return JSON.stringify({ productBusinessId, jiLiType, source: 'jilishipin', userId: getUserId(), ts: Date.now() });
  }

  getCtaText(): string {
    const { phase } = this.watch.state;
    if (phase === 'loading') return t('JILISHIPIN广告加载中');
    if (phase === 'playing') return t('JILISHIPIN广告播放中');
    if (!this.watch.remain) return t('JILISHIPIN今日次数已用完');
    if (phase === 'done') return fillPlaceholders('JILISHIPIN再看一次', { n: this.reward.REWARD_PER_AD });
    return t('JILISHIPIN立即观看广告视频');
  }

  handleBannerClose() {
    this.state.bannerVisible = false;
  }
}
