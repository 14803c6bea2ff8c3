/** Endpoints that pair the weather clocks of two accounts. A request is answered on the clock itself. */
import type { Pairing, VirtualDevice } from '../../types.mts';
import { Refusal, type Calls, type OwnCall } from '../call.mts';
import { unpair } from '../store.mts';

/**
 * Lets an account apply for a pairing between its clock and one of another account, look at its
 * state and cancel it. `ownClock` first finds the caller's binding, and the handlers then work on
 * the `pairing` of its device. Both clocks hold the same pairing object, so its status reads the
 * same from either side.
 */
const statuses: Record<Pairing['status'], string> = { pending: '0', accepted: '1', refused: '2' };

export const pairingCalls: Calls = {
  signedIn: {
    '/api/deviceRelevance/getReleUserPhoneList'(call) {
      const own = ownClock(call);
      const { pairing } = own.device;
      if (!pairing) return call.done(null);
      const asked = pairing.asked === own.device;
      const other = asked ? pairing.applicant : pairing.asked;
      // The answer is told from the caller's side: `releType` is "1" if its clock was asked and
      // "0" if it applied. The phone comes from the other clock's binding without `from`, which
      // must exist.
      return call.done({
        businessId: pairing.id,
        releStatus: statuses[pairing.status],
        releType: asked ? '1' : '0',
        userPhone: call.store.bindings.find(b => b.device === other && !b.from)!.category.owner.phone,
        userDeviceMac: other.mac,
        releMac: own.device.mac,
        mineBusinessId: own.id,
      });
    },
  },

  members: {
    '/api/deviceRelevance/applyDeviceRelevance'(call) {
      const { store } = call;
      const { productTypeId, releUserPhone } = call.query('productTypeId', 'releUserPhone');
      const { device: applicant, from, category } = ownClock(call);
      const other = store.account(releUserPhone);
      // `ownClock` also finds bindings that have a `from`; these may look at a pairing but not
      // change it.
      if (from) throw new Refusal('notYours');
      if (!other || other.parent || other.visitor) throw new Refusal('noAccount');
      if (other === category.owner) throw new Refusal('ownClock');
      const clocks = store.bindings
        .filter(b => b.category.owner === other && !b.from && b.device.record.productBusinessId === productTypeId)
        .map(b => b.device);
      if (!clocks.length) throw new Refusal('noClock');
      // Takes the first free clock: if one is accepted and the next refused, the second is asked.
      const asked = clocks.find(free);
      if (!asked || !free(applicant)) throw new Refusal('pairedBefore');
      // A free clock may still hold a refused pairing, so both are released before the new one is
      // set.
      unpair(applicant);
      unpair(asked);
      applicant.pairing = asked.pairing = { id: store.id('pairing'), applicant, asked, status: 'pending' };
      return call.done();
    },

    '/api/deviceRelevance/cancelDeviceRelevance'(call) {
      const { device, from } = ownClock(call);
      if (from) throw new Refusal('notYours');
      // Also when the other side was first: the caller has what it asked for.
      unpair(device);
      return call.done();
    },
  },
};

/** A refusal stays only to be seen; the next application takes its place. */
const free = ({ pairing }: VirtualDevice) => !pairing || pairing.status === 'refused';

function ownClock({ store, account, query }: OwnCall) {
  const { userDeviceMac } = query('userDeviceMac');
  const categories = store.categoriesOf(account);
  // The MAC address alone isn't enough, since several bindings can share a device; the category
  // picks the caller's.
  const found = store.bindings.find(b => b.device.mac === userDeviceMac && categories.includes(b.category));
  if (!found) throw new Refusal('noDevice');
  return found;
}
