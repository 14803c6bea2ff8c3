/** A message to the maker, and the ad below it. */
import { Screen, observableState } from '../../navigation/Screen';
import { AdPlacementConfig, AdSdkBridge } from '../../shell/ads';
import { t } from '../../shell/i18n';
import { endpoints } from '../endpoints';

export class Feedback extends Screen {
  readonly state = observableState({
    lianXiFangShi: '',
    yiJian: '',
    /** The ad network's module has started, or has failed to. */
    sdkReady: false,
    adFailed: false,
  });

  protected override onOpen() {
    void this.ensureSdk();
  }

  async ensureSdk() {
    try {
      // Without the module there is nothing to show: an empty card would only look broken.
      if (!(await AdSdkBridge.isAvailable())) return;
      await AdSdkBridge.init(AdPlacementConfig.APP_ID);
    } catch (error) {
      console.log('[ZaiXianLiuYan]', error);
    }
    this.state.sdkReady = true;
  }

  get hasAd(): boolean {
    return this.state.sdkReady && AdPlacementConfig.FEED_ID !== '' && !this.state.adFailed;
  }

  onFeedError = (error: unknown) => {
    console.log('[ZaiXianLiuYan]', AdPlacementConfig.FEED_ID, error);
    this.state.adFailed = true;
  };

  commit() {
    const { lianXiFangShi, yiJian } = this.state;
    if (!lianXiFangShi) return this.toast(t('SC1000211'));
    if (!yiJian) return this.toast(t('SC1000212'));
    return this.runWithOverlay(async () => {
      const answer = await this.sendRequest(endpoints.createLiuYan, { lianXiFangShi, yiJian });
      if (!answer) return;
      if (answer.success) this.toast(answer.successMsg?.[0]);
      else this.showRefusal(endpoints.createLiuYan, answer);
      // A refused message closes the page too.
      await this.closeAfter(2000, () => yiJian === this.state.yiJian);
    });
  }
}
