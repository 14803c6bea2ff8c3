/** What this phone remembers for the device list: the last category, and its Bluetooth speakers. */
import { forGood, userBlueDevicesStorageDB, userXuanZhongFenLeiStorageDB } from '../../shell/storage';
import type { DeviceRecord } from '../record';

/** A speaker: both ids are the one that Bluetooth knows it by. */
interface SpeakerRecord {
  MAC: string;
  businessId: string;
  nickName: string;
  productBusinessId: string;
}

/** What lies under a key: a value or none. An expired one is removed, and gives nothing at all. */
async function load(area: typeof userBlueDevicesStorageDB, key: string): Promise<{ value?: unknown } | undefined> {
  try {
    return { value: await area.load({ key }) };
  } catch (error) {
    if ((error as Error).name !== 'ExpiredError') return {};
    await area.remove({ key }).catch(() => undefined);
    return undefined;
  }
}

/** Its id, empty when there is none yet. */
export async function lastCategory(): Promise<string | undefined> {
  const last = await load(userXuanZhongFenLeiStorageDB, 'localClassifyId');
  return last && (typeof last.value === 'string' ? last.value : '');
}

export const saveLastCategory = (id: string): Promise<void> =>
  userXuanZhongFenLeiStorageDB.save({ key: 'localClassifyId', data: id, expires: forGood });

const speakersOf = (value: unknown): SpeakerRecord[] => (Array.isArray(value) ? (value as SpeakerRecord[]) : []);

/** The back end knows no screen, class or address of them. */
const asDevice = (speaker: SpeakerRecord): DeviceRecord => ({
  ...speaker,
  macAddress: speaker.MAC,
  controllerURL: '',
  productClassifyBusinessId: '',
});

export async function speakers(): Promise<DeviceRecord[] | undefined> {
  const stored = await load(userBlueDevicesStorageDB, 'localBlueDevice');
  return stored && speakersOf(stored.value).map(asDevice);
}

/** Gives those that are left. */
export async function removeSpeaker(businessId: string): Promise<DeviceRecord[] | undefined> {
  const stored = await load(userBlueDevicesStorageDB, 'localBlueDevice');
  const left = speakersOf(stored?.value).filter(speaker => speaker.businessId !== businessId);
  if (stored?.value) void userBlueDevicesStorageDB.save({ key: 'localBlueDevice', data: left, expires: forGood });
  return stored && left.map(asDevice);
}
