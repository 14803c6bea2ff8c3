/** What a clock does for the chat: its quick replies, its answer to a request for pairing, and read receipts. */
import type { Device, Reaction } from '../device.mts';
import { taken, upTo } from '../parts/ranges.mts';

export function chat(device: Device) {
  const { world } = device;
  const replies = ['hello', 'thank u', '', '', '1'];

  const methods: Record<string, Reaction> = {
    qrep_f: () => device.say('PROWT', { method: 'qrep', param: replies }),
    qrep_s({ index, param }) {
      const [row] = taken(index, upTo(replies.length - 1)) ?? [];
      if (row !== undefined && typeof param === 'string') replies[row] = param;
    },
  };

  const confirm = () =>
    world.at(world.now() + 1000, () => {
      const { pairing } = device;
      if (pairing?.status !== 'accepted' || device.silent || !device.online) return;
      const partner = pairing.asked === device ? pairing.applicant : pairing.asked;
      const receipt = { method: 'reply', content: 0, time: Math.floor(world.now() / 1000) };
      world.publish(`Interaction${partner.mac}`, JSON.stringify(receipt), true);
    });

  return {
    methods,
    fromPartner: { text: confirm, emoji: confirm },
    controls: {
      pairing(answer: unknown) {
        const { pairing } = device;
        if (answer !== 'accept' && answer !== 'refuse') throw new Error('"pairing" is "accept" or "refuse"');
        if (pairing?.asked !== device || pairing.status !== 'pending')
          throw new Error('no request waits at this clock');
        pairing.status = answer === 'accept' ? 'accepted' : 'refused';
      },
    },
  };
}
