/** One verification code: the request that has it sent, and the time until it may be asked for again. */
import { type Screen, watched } from '../../navigation/Screen';
import { stopwatch } from '../../platform/waiting';
import { globals } from '../../shell/globals';
import type { Endpoint } from '../../shell/backEnd/rest';
import { endpoints } from '../endpoints';

/** The user is told that a code was sent this long after the answer. */
export const codeDelay = 3000;

/** In seconds. */
const lockedFor = 60;

export class VerificationCode {
  readonly state = watched({
    /** A countdown runs: the button does nothing. */
    sendMsg: false,
    /** Seconds left. */
    time: 60,
  });
  private stop: (() => void) | undefined;

  constructor(private readonly screen: Screen) {}

  /** Locks the button at once; the seconds begin to count after the delay, and go on while the user reads the message. */
  startCountdown(delay = 0) {
    this.stop?.();
    Object.assign(this.state, { sendMsg: true, time: lockedFor });
    const gone = stopwatch();
    this.stop = this.screen.every(1000, () => {
      const left = lockedFor - Math.floor(Math.max(gone() - delay, 0) / 1000);
      this.state.time = Math.max(left, 0);
      if (left >= 0) return;
      this.state.sendMsg = false;
      this.stop?.();
    });
  }

  /** Has a code sent, as a step of an order. True once the user is told of it; a refusal is shown, and a missing answer is not. */
  async send(dialCode: string, phone: string, endpoint: Endpoint = endpoints.sendMsgCode): Promise<boolean> {
    const answer = await this.screen.ask(endpoint, { lang: globals.curHouDuanYuYan, dianHuaQuHao: dialCode, phone });
    const sent = answer?.success === true;
    if (sent) {
      await new Promise<void>(resolve => this.screen.orderPause(codeDelay, resolve));
      this.screen.toast(answer.successMsg?.[0]);
    } else if (answer) this.screen.refused(endpoint, answer);
    return sent;
  }
}
