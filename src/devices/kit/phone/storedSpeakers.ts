/** The Bluetooth speakers that have passed their handshake on this phone. The back end knows nothing of them. */
import { asOptionalText, parseRecords, asText } from '../../../shell/backEnd/records';
import { noExpiry, loadValue, loadStoredList, userBlueDevicesStorageDB } from '../../../shell/storage';
import { type DeviceRecord, speakerProduct } from '../../record';

/** Both ids are the one that Bluetooth knows it by. */
interface SpeakerRecord {
  MAC: string;
  businessId: string;
  nickName: string | null;
  productBusinessId: string;
}

const key = 'localBlueDevice';
const saveSpeakers = (data: SpeakerRecord[]) => void userBlueDevicesStorageDB.save({ key, data, expires: noExpiry });

const parseSpeakers = (value: unknown) =>
  parseRecords<SpeakerRecord>(value, {
    MAC: asText,
    businessId: asText,
    nickName: name => asOptionalText(name) ?? null,
    productBusinessId: asText,
  });

const toDeviceRecord = (speaker: SpeakerRecord): DeviceRecord => ({
  ...speaker,
  nickName: speaker.nickName || speaker.businessId,
  macAddress: speaker.MAC,
  controllerURL: '',
  productClassifyBusinessId: '',
});

export async function loadSpeakers(): Promise<DeviceRecord[] | undefined> {
  const stored = await loadValue(userBlueDevicesStorageDB, key);
  return stored && parseSpeakers(stored.value).map(toDeviceRecord);
}

/** Not over a list that could not be read: the others would be lost. */
export async function saveBlueDevice(id: string, nickName: string | null): Promise<void> {
  const stored = await loadStoredList(userBlueDevicesStorageDB, key);
  const knownSpeakers = parseSpeakers(stored);
  if (!stored || knownSpeakers.some(({ businessId }) => businessId === id)) return;
  saveSpeakers([...knownSpeakers, { MAC: id, businessId: id, nickName, productBusinessId: speakerProduct }]);
}

/** Gives those that are left. */
export async function removeSpeaker(businessId: string): Promise<DeviceRecord[] | undefined> {
  const stored = await loadStoredList(userBlueDevicesStorageDB, key);
  const remainingSpeakers = parseSpeakers(stored).filter(speaker => speaker.businessId !== businessId);
  if (stored?.length) saveSpeakers(remainingSpeakers);
  return stored && remainingSpeakers.map(toDeviceRecord);
}
