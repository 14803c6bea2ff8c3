/** Requests a verification code for an account, and counts down until another code may be requested. */
import { type Screen, observableState } from '../../navigation/Screen';
import { startStopwatch } from '../../platform/timers';
import { globals } from '../../shell/globals';
import type { Endpoint } from '../../shell/backEnd/rest';
import { endpoints } from '../endpoints';

/** The time between the back end's response and the toast that the code was sent, in ms. */
export const codeSentToastDelay = 3000;

/** The time until the user may request another code, in seconds. */
const resendLockSeconds = 60;

export class VerificationCode {
  readonly state = observableState({
    /** Whether the countdown runs. If so, the button for requesting a code ignores taps. */
    sendMsg: false,
    /** The remaining seconds. */
    time: 60,
  });
  private stopCountdown: (() => void) | undefined;

  constructor(private readonly screen: Screen) {}

  /**
   * Locks the button at once, and starts to count down after `delay` ms. Pass `codeSentToastDelay` to start together
   * with the toast that says that the code was sent.
   */
  startCountdown(delay = 0) {
    this.stopCountdown?.();
    Object.assign(this.state, { sendMsg: true, time: resendLockSeconds });
    const elapsed = startStopwatch();
    this.stopCountdown = this.screen.runEvery(1000, () => {
      const countedTime = Math.max(elapsed() - delay, 0);
      const secondsLeft = resendLockSeconds - Math.floor(countedTime / 1000);
      this.state.time = Math.max(secondsLeft, 0);
      // The display stays at 0 for a second before the button is unlocked.
      if (secondsLeft >= 0) return;
      this.state.sendMsg = false;
      this.stopCountdown?.();
    });
  }

  /** Requests a code and shows the result in a toast. Resolves to whether the code was sent. */
  async send(dialCode: string, phone: string, endpoint: Endpoint = endpoints.sendMsgCode): Promise<boolean> {
    const answer = await this.screen.sendRequest(endpoint, {
      lang: globals.curHouDuanYuYan,
      dianHuaQuHao: dialCode,
      phone,
    });
    if (!answer?.success) {
      this.screen.showFailure(endpoint, answer);
      return false;
    }
    await new Promise<void>(resolve => this.screen.delayCommand(codeSentToastDelay, resolve));
    this.screen.toast(answer.successMsg?.[0]);
    return true;
  }
}
