/**
 * Endpoints that pair the weather clocks of two users. One user sends a request from the app. The other user accepts or
 * refuses it on the clock itself.
 */
import type { ClockPairing, SimulatedDevice } from '../../types.mts';
import { ApiError, type Endpoints, type SignedInCall } from '../endpoints.mts';
import { removePairing } from '../store.mts';

/** The code for each status of a pairing in the responses. */
const statuses: Record<ClockPairing['status'], string> = { pending: '0', accepted: '1', refused: '2' };

export const pairingEndpoints: Endpoints = {
  signedIn: {
    /** Returns the pairing of a clock, or the request for one. */
    '/api/deviceRelevance/getReleUserPhoneList'(call) {
      const ownBinding = findClockBinding(call);
      const { pairing } = ownBinding.device;
      if (!pairing) return call.successResponse(null);
      const isRecipient = pairing.recipient === ownBinding.device;
      const otherClock = isRecipient ? pairing.applicant : pairing.recipient;
      return call.successResponse({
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
    /** Sends a request for a pairing to another user. */
    '/api/deviceRelevance/applyDeviceRelevance'(call) {
      const { store } = call;
      const { productTypeId, releUserPhone } = call.readQuery('productTypeId', 'releUserPhone');
      const { device: applicant, sharedFrom, category } = findClockBinding(call);
      const otherAccount = store.findAccount(releUserPhone);
      if (sharedFrom) throw new ApiError('notYours');
      if (!otherAccount || otherAccount.parent || otherAccount.visitor) throw new ApiError('noAccount');
      if (otherAccount === category.owner) throw new ApiError('ownClock');
      const clocks = store.bindings
        .filter(b => b.category.owner === otherAccount && !b.sharedFrom)
        .map(b => b.device)
        .filter(device => device.record.productBusinessId === productTypeId);
      if (!clocks.length) throw new ApiError('noClock');
      const recipient = clocks.find(canPair);
      if (!recipient || !canPair(applicant)) throw new ApiError('pairedBefore');
      removePairing(applicant);
      removePairing(recipient);
      const pairing: ClockPairing = { id: store.createId('pairing'), applicant, recipient, status: 'pending' };
      recipient.pairing = pairing;
      applicant.pairing = pairing;
      return call.successResponse();
    },

    /** Ends the pairing of a clock, or withdraws the request for one. */
    '/api/deviceRelevance/cancelDeviceRelevance'(call) {
      const { device, sharedFrom } = findClockBinding(call);
      if (sharedFrom) throw new ApiError('notYours');
      // If there is no pairing, the request still succeeds, because the other user may have ended the pairing a moment
      // ago.
      removePairing(device);
      return call.successResponse();
    },
  },
};

/**
 * Returns whether the clock is available for a new pairing. A refused request doesn't prevent this. The back end only
 * keeps it so that the app can show that the request was refused.
 */
const canPair = ({ pairing }: SimulatedDevice) => !pairing || pairing.status === 'refused';

/** Finds the user's clock whose MAC address is in the request. */
function findClockBinding({ store, account, readQuery }: SignedInCall) {
  const { userDeviceMac } = readQuery('userDeviceMac');
  const categories = store.listCategories(account);
  const binding = store.bindings.find(b => b.device.mac === userDeviceMac && categories.includes(b.category));
  if (!binding) throw new ApiError('noDevice');
  return binding;
}
