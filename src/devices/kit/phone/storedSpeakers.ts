/** The Bluetooth speakers that have passed their handshake on this phone. The back end knows nothing of them. */
import { maybeText, recordsOf, text } from '../../../shell/backEnd/records';
import { forGood, recall, storedList, userBlueDevicesStorageDB } from '../../../shell/storage';
import { type DeviceRecord, speakerProduct } from '../../record';

/** Both ids are the one that Bluetooth knows it by. */
interface SpeakerRecord {
  MAC: string;
  businessId: string;
  nickName: string | null;
  productBusinessId: string;
}

const key = 'localBlueDevice';
const save = (data: SpeakerRecord[]) => void userBlueDevicesStorageDB.save({ key, data, expires: forGood });

const speakersOf = (value: unknown) =>
  recordsOf<SpeakerRecord>(value, {
    MAC: text,
    businessId: text,
    nickName: name => maybeText(name) ?? null,
    productBusinessId: text,
  });

const asDevice = (speaker: SpeakerRecord): DeviceRecord => ({
  ...speaker,
  nickName: speaker.nickName || speaker.businessId,
  macAddress: speaker.MAC,
  controllerURL: '',
  productClassifyBusinessId: '',
});

export async function speakers(): Promise<DeviceRecord[] | undefined> {
  const stored = await recall(userBlueDevicesStorageDB, key);
  return stored && speakersOf(stored.value).map(asDevice);
}

/** Not over a list that could not be read: the others would be lost. */
export async function saveBlueDevice(id: string, nickName: string | null): Promise<void> {
  const stored = await storedList(userBlueDevicesStorageDB, key);
  const known = speakersOf(stored);
  if (!stored || known.some(({ businessId }) => businessId === id)) return;
  save([...known, { MAC: id, businessId: id, nickName, productBusinessId: speakerProduct }]);
}

/** Gives those that are left. */
export async function removeSpeaker(businessId: string): Promise<DeviceRecord[] | undefined> {
  const stored = await storedList(userBlueDevicesStorageDB, key);
  const left = speakersOf(stored).filter(speaker => speaker.businessId !== businessId);
  if (stored?.length) save(left);
  return stored && left.map(asDevice);
}
