/** The chat between two paired weather clocks: quick replies, read receipts, and the answer to a pairing request. */
import type { Device, CommandHandler } from '../device.mts';
import { parseNumbers, integerUpTo } from '../parts/ranges.mts';

export function createChat(device: Device) {
  const { environment } = device;
  /** The quick replies: prepared texts for messages. The user can edit them in the app. */
  const replies = ['hello', 'thank u', '', '', '1'];

  const commandHandlers: Record<string, CommandHandler> = {
    qrep_f: () => device.sendReport('PROWT', { method: 'qrep', param: replies }),
    qrep_s({ index, param }) {
      const [row] = parseNumbers(index, integerUpTo(replies.length - 1)) ?? [];
      if (row !== undefined && typeof param === 'string') replies[row] = param;
    },
  };

  /** A second after a message from the partner, tells the partner's clock that the message was read. */
  const sendReadReceipt = () =>
    environment.runAt(environment.now() + 1000, () => {
      const { pairing } = device;
      if (pairing?.status !== 'accepted' || device.silent || !device.online) return;
      const partner = pairing.recipient === device ? pairing.applicant : pairing.recipient;
      const receipt = { method: 'reply', content: 0, time: Math.floor(environment.now() / 1000) };
      environment.publish(`Interaction${partner.mac}`, JSON.stringify(receipt), true);
    });

  return {
    commandHandlers,
    partnerHandlers: { text: sendReadReceipt, emoji: sendReadReceipt },
    controls: {
      pairing(answer: unknown) {
        const { pairing } = device;
        if (answer !== 'accept' && answer !== 'refuse') throw new Error('"pairing" is "accept" or "refuse"');
        if (pairing?.recipient !== device || pairing.status !== 'pending')
          throw new Error('no request waits at this clock');
        pairing.status = answer === 'accept' ? 'accepted' : 'refused';
      },
    },
  };
}
