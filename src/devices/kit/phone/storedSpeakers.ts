/** The Bluetooth speakers that this phone has connected to. They are stored on the phone, not in the back end. */
import type { RouteName } from '../../../navigation/routes';
import { asOptionalText, parseRecords, asText } from '../../../shell/backEnd/records';
import { noExpiry, loadValue, loadStoredList, userBlueDevicesStorageDB } from '../../../shell/storage';
import { type DeviceRecord, speakerProductId } from '../../record';

/** `MAC` and `businessId` both contain the Bluetooth ID. */
interface SpeakerRecord {
  MAC: string;
  businessId: string;
  nickName: string | null;
  productBusinessId: string;
  /** The route of the speaker's screen. Missing for speakers that use binary frames. */
  controllerURL?: string;
}

const key = 'localBlueDevice';
const saveSpeakers = (data: SpeakerRecord[]) => void userBlueDevicesStorageDB.save({ key, data, expires: noExpiry });

const parseSpeakers = (value: unknown) =>
  parseRecords<SpeakerRecord>(value, {
    MAC: asText,
    businessId: asText,
    nickName: name => asOptionalText(name) ?? null,
    productBusinessId: asText,
    controllerURL: asOptionalText,
  });

const toDeviceRecord = (speaker: SpeakerRecord): DeviceRecord => ({
  ...speaker,
  nickName: speaker.nickName || speaker.businessId,
  macAddress: speaker.MAC,
  controllerURL: speaker.controllerURL ?? '',
  productClassifyBusinessId: '',
});

/** Resolves to `undefined` if the list has expired. */
export async function loadStoredSpeakers(): Promise<DeviceRecord[] | undefined> {
  const { value: speakers, isExpired } = await loadValue(userBlueDevicesStorageDB, key);
  return isExpired ? undefined : parseSpeakers(speakers).map(toDeviceRecord);
}

/**
 * Adds a speaker to the stored list. If the list can't be read, saves nothing, because this would delete the other
 * speakers. A speaker that doesn't use binary frames needs the route of its screen, `controllerURL`.
 */
export async function saveBlueDevice(id: string, nickName: string | null, controllerURL?: RouteName): Promise<void> {
  const stored = await loadStoredList(userBlueDevicesStorageDB, key);
  const knownSpeakers = parseSpeakers(stored);
  if (!stored || knownSpeakers.some(({ businessId }) => businessId === id)) return;
  const productBusinessId = speakerProductId;
  saveSpeakers([...knownSpeakers, { MAC: id, businessId: id, nickName, productBusinessId, controllerURL }]);
}

/** Call this when a speaker has confirmed its new name. */
export async function renameStoredSpeaker(id: string, nickName: string): Promise<void> {
  const speakers = parseSpeakers(await loadStoredList(userBlueDevicesStorageDB, key));
  if (speakers.some(({ businessId }) => businessId === id))
    saveSpeakers(speakers.map(speaker => (speaker.businessId === id ? { ...speaker, nickName } : speaker)));
}

/** Removes a speaker. Resolves to the remaining speakers, or to `undefined` if the list can't be read. */
export async function removeStoredSpeaker(businessId: string): Promise<DeviceRecord[] | undefined> {
  const stored = await loadStoredList(userBlueDevicesStorageDB, key);
  const remainingSpeakers = parseSpeakers(stored).filter(speaker => speaker.businessId !== businessId);
  if (stored?.length) saveSpeakers(remainingSpeakers);
  return stored && remainingSpeakers.map(toDeviceRecord);
}
