/** Endpoints that pair the weather clocks of two accounts. A request is answered on the clock itself. */
import type { Pairing, VirtualDevice } from '../../types.mts';
import { Refusal, type Endpoints, type SignedInCall } from '../endpoints.mts';
import { unpair } from '../store.mts';

const statuses: Record<Pairing['status'], string> = { pending: '0', accepted: '1', refused: '2' };

export const pairingEndpoints: Endpoints = {
  signedIn: {
    '/api/deviceRelevance/getReleUserPhoneList'(call) {
      const ownBinding = findOwnClock(call);
      const { pairing } = ownBinding.device;
      if (!pairing) return call.success(null);
      const isRecipient = pairing.recipient === ownBinding.device;
      const otherClock = isRecipient ? pairing.applicant : pairing.recipient;
      return call.success({
        businessId: pairing.id,
        releStatus: statuses[pairing.status],
        releType: isRecipient ? '1' : '0',
        userPhone: call.store.bindings.find(b => b.device === otherClock && !b.sharedFrom)!.category.owner.phone,
        userDeviceMac: otherClock.mac,
        releMac: ownBinding.device.mac,
        mineBusinessId: ownBinding.id,
      });
    },
  },

  members: {
    '/api/deviceRelevance/applyDeviceRelevance'(call) {
      const { store } = call;
      const { productTypeId, releUserPhone } = call.query('productTypeId', 'releUserPhone');
      const { device: applicant, sharedFrom, category } = findOwnClock(call);
      const otherAccount = store.findAccount(releUserPhone);
      if (sharedFrom) throw new Refusal('notYours');
      if (!otherAccount || otherAccount.parent || otherAccount.visitor) throw new Refusal('noAccount');
      if (otherAccount === category.owner) throw new Refusal('ownClock');
      const clocks = store.bindings
        .filter(
          b =>
            b.category.owner === otherAccount && !b.sharedFrom && b.device.record.productBusinessId === productTypeId,
        )
        .map(b => b.device);
      if (!clocks.length) throw new Refusal('noClock');
      const recipient = clocks.find(isFree);
      if (!recipient || !isFree(applicant)) throw new Refusal('pairedBefore');
      unpair(applicant);
      unpair(recipient);
      applicant.pairing = recipient.pairing = {
        id: store.createId('pairing'),
        applicant,
        recipient,
        status: 'pending',
      };
      return call.success();
    },

    '/api/deviceRelevance/cancelDeviceRelevance'(call) {
      const { device, sharedFrom } = findOwnClock(call);
      if (sharedFrom) throw new Refusal('notYours');
      // Also when the other side was first: the caller has what it asked for.
      unpair(device);
      return call.success();
    },
  },
};

/** A refusal stays only to be seen; the next application takes its place. */
const isFree = ({ pairing }: VirtualDevice) => !pairing || pairing.status === 'refused';

function findOwnClock({ store, account, query }: SignedInCall) {
  const { userDeviceMac } = query('userDeviceMac');
  const categories = store.listCategories(account);
  const binding = store.bindings.find(b => b.device.mac === userDeviceMac && categories.includes(b.category));
  if (!binding) throw new Refusal('noDevice');
  return binding;
}
