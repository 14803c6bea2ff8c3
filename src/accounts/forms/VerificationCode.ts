/** One verification code: the request that has it sent, and the time until it may be asked for again. */
import { type Screen, observableState } from '../../navigation/Screen';
import { stopwatch } from '../../platform/timers';
import { globals } from '../../shell/globals';
import type { Endpoint } from '../../shell/backEnd/rest';
import { endpoints } from '../endpoints';

/** The user is told that a code was sent this long after the answer. */
export const codeSentDelay = 3000;

/** In seconds. */
const lockSeconds = 60;

export class VerificationCode {
  readonly state = observableState({
    /** A countdown runs: the button does nothing. */
    sendMsg: false,
    /** Seconds left. */
    time: 60,
  });
  private stopCountdown: (() => void) | undefined;

  constructor(private readonly screen: Screen) {}

  /** Locks the button at once; the seconds begin to count after the delay, and go on while the user reads the message. */
  startCountdown(delay = 0) {
    this.stopCountdown?.();
    Object.assign(this.state, { sendMsg: true, time: lockSeconds });
    const elapsed = stopwatch();
    this.stopCountdown = this.screen.runEvery(1000, () => {
      const secondsLeft = lockSeconds - Math.floor(Math.max(elapsed() - delay, 0) / 1000);
      this.state.time = Math.max(secondsLeft, 0);
      if (secondsLeft >= 0) return;
      this.state.sendMsg = false;
      this.stopCountdown?.();
    });
  }

  /** Has a code sent, as a step of an order. True once the user is told of it; a refusal is shown, and a missing answer is not. */
  async send(dialCode: string, phone: string, endpoint: Endpoint = endpoints.sendMsgCode): Promise<boolean> {
    const answer = await this.screen.sendRequest(endpoint, {
      lang: globals.curHouDuanYuYan,
      dianHuaQuHao: dialCode,
      phone,
    });
    const isSent = answer?.success === true;
    if (isSent) {
      await new Promise<void>(resolve => this.screen.delayCommand(codeSentDelay, resolve));
      this.screen.toast(answer.successMsg?.[0]);
    } else if (answer) this.screen.showRefusal(endpoint, answer);
    return isSent;
  }
}
