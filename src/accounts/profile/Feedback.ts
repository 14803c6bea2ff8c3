/** Sends feedback to the manufacturer. An ad may be shown below the form. */
import { Screen, observableState } from '../../navigation/Screen';
import { AdPlacementConfig, AdSdkBridge } from '../../shell/ads';
import { isSignInExpired } from '../../shell/backEnd/rest';
import { t } from '../../shell/i18n';
import { endpoints } from '../endpoints';

export class Feedback extends Screen {
  readonly state = observableState({
    /** How to contact the user. */
    lianXiFangShi: '',
    /** The message. */
    yiJian: '',
    /** Whether the ad network's module was initialized. Also true if the initialization has failed. */
    sdkReady: false,
    adFailed: false,
  });

  protected override onOpen() {
    void this.ensureSdk();
  }

  /** Initializes the ad network's module. */
  async ensureSdk() {
    try {
      // Without the module, there can't be an ad, so `sdkReady` stays false and the screen reserves no space.
      if (!(await AdSdkBridge.isAvailable())) return;
      await AdSdkBridge.init(AdPlacementConfig.APP_ID);
    } catch (error) {
      console.log('[ZaiXianLiuYan]', error);
    }
    this.state.sdkReady = true;
  }

  get isAdVisible(): boolean {
    return this.state.sdkReady && AdPlacementConfig.FEED_ID !== '' && !this.state.adFailed;
  }

  onFeedError = (error: unknown) => {
    console.log('[ZaiXianLiuYan]', AdPlacementConfig.FEED_ID, error);
    this.state.adFailed = true;
  };

  /**
   * Sends the feedback, then closes the screen. After an error, the screen stays open, so that the user can try again.
   */
  commit() {
    const { lianXiFangShi, yiJian } = this.state;
    if (!lianXiFangShi) return this.toast(t('SC1000211'));
    if (!yiJian) return this.toast(t('SC1000212'));
    const endpoint = endpoints.createLiuYan;
    return this.runWithOverlay(async () => {
      const answer = await this.sendRequest(endpoint, { lianXiFangShi, yiJian });
      const isAccepted = this.showResult(endpoint, answer);
      const hasSignInExpired = answer !== undefined && isSignInExpired(endpoint, answer);
      if (!isAccepted && !hasSignInExpired) return;
      // The screen stays open if the user has edited the message meanwhile.
      await this.closeAfter(2000, () => yiJian === this.state.yiJian);
    });
  }
}
