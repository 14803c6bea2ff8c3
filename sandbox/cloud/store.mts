/** The data of the simulated back end: accounts, their categories, and the devices in them. */
import type { DeviceRecord } from '../../src/devices/record.ts';
import type { SimulatedDevice } from '../types.mts';
import { Ledger } from './credits/Ledger.mts';
import type { TimerRecord } from './timers/timerRecord.mts';

export interface Account {
  id: string;
  /**
   * The dial code, "-", and the phone number or e-mail address: "+86-13800138000". A sub-account has its name there.
   */
  phone: string;
  password: string;
  /** Whether this is the visitor account, which can look at everything but change nothing. */
  visitor?: boolean;
  /** A cancelled account is kept, so that nobody can register its phone number or e-mail address again. */
  cancelled?: boolean;
  /** Only for a sub-account: the account that created it. */
  parent?: Account;
  /** Only for a sub-account: its display name. */
  userName?: string;
  /** The categories of `parent` that a sub-account manages. */
  grantedCategories: Set<Category>;
  /** The user's WeChat id for the app. */
  wxOpenId: string | null;
  /** The user's WeChat id for the manufacturer's official account, which sends the notices. */
  gzhOpenId: string | null;
}

export interface Category {
  id: string;
  name: string;
  owner: Account;
  /** Categories are listed in ascending order of this number. */
  sort: number;
}

/** A device in an account. The account owns it, or has received it as a share. */
export interface Binding {
  id: string;
  device: SimulatedDevice;
  category: Category;
  nickName: string;
  channels?: DeviceRecord[];
  /** The owner's binding, if this account has received the device as a share. */
  sharedFrom?: Binding;
}

/** An entry in a list for alarm notices: a receiver, or an alarm that is sent. `type` is the number of the list. */
interface Property {
  businessId: string;
  deviceBusinessId: string;
  type: string;
  propertiesValue: string;
}

/** The category for received shares. It is only listed while it contains a device. */
export const RECEIVED_CATEGORY = '接收到的分享设备';

/** The category of the second account. Simulated devices in it belong to that account only. */
export const FRIEND_CATEGORY = '我的设备';

export function removePairing({ pairing }: SimulatedDevice) {
  if (!pairing) return;
  pairing.recipient.pairing = undefined;
  pairing.applicant.pairing = undefined;
}

/** The device record that the back end returns to the account of this binding. */
export function toDeviceRecord({ id, device, nickName, channels, sharedFrom }: Binding): DeviceRecord {
  const owner = sharedFrom && { shareUserPhone: sharedFrom.category.owner.phone };
  const { guJianBanBen, guJianDownLoadUrl } = device.record;
  const commonFields = { guJianBanBen, guJianDownLoadUrl, share: Boolean(sharedFrom), ...owner };
  const childDevices = channels?.map(channel => ({ ...channel, ...commonFields }));
  return { ...device.record, businessId: id, nickName, childDevices, ...commonFields };
}

export class Store {
  accounts: Account[] = [];
  categories: Category[] = [];
  bindings: Binding[] = [];
  /** All devices that exist, also those that are in no account. */
  knownDevices: SimulatedDevice[] = [];
  timers: TimerRecord[] = [];
  properties: Property[] = [];
  /** The enabled channels for alarm notices, each as the device's id, a space and the name of the channel's field. */
  readonly enabledNotices = new Set<string>();
  readonly ledger = new Ledger();
  /** The signed-in accounts, by their token. */
  readonly tokens = new Map<string, Account>();
  /** The last verification code sent to each phone number or e-mail address. */
  readonly codes = new Map<string, string>();
  #ids = 0;

  createId(kind: string) {
    this.#ids++;
    return `${kind}-${this.#ids}`;
  }

  addAccount(phone: string, password: string, more?: Pick<Account, 'visitor' | 'parent' | 'userName'>) {
    const id = this.createId('user');
    const account: Account = {
      id,
      phone,
      password,
      grantedCategories: new Set(),
      wxOpenId: null,
      gzhOpenId: null,
      ...more,
    };
    this.accounts.push(account);
    return account;
  }

  findAccount(phone: string) {
    return this.accounts.find(a => a.phone === phone && !a.cancelled);
  }

  /** Cancels an account and its sub-accounts, and removes their devices and categories. */
  cancelAccount(account: Account) {
    for (const child of this.accounts.filter(a => a.parent === account)) this.cancelAccount(child);
    account.cancelled = true;
    if (account.parent) this.accounts = this.accounts.filter(a => a !== account);
    for (const [token, owner] of this.tokens) if (owner === account) this.tokens.delete(token);
    for (const binding of this.bindings) if (binding.category.owner === account) this.removeBinding(binding);
    this.categories = this.categories.filter(c => c.owner !== account);
  }

  addCategory(owner: Account, name: string) {
    const id = this.createId('category');
    const category = { id, name, owner, sort: this.#ids };
    this.categories.push(category);
    return category;
  }

  /** Returns the owner's category with this name. Creates it if it doesn't exist. */
  findOrAddCategory(owner: Account, name: string) {
    return this.categories.find(c => c.owner === owner && c.name === name) ?? this.addCategory(owner, name);
  }

  listCategories(account: Account) {
    const isAccessible = (category: Category) =>
      account.parent ? account.grantedCategories.has(category) : category.owner === account;
    const isShown = (category: Category) =>
      category.name !== RECEIVED_CATEGORY || this.bindings.some(b => b.category === category);
    return this.categories.filter(c => isAccessible(c) && isShown(c)).toSorted((a, b) => a.sort - b.sort);
  }

  /** Adds a device to an account. A shared device and its channels keep the names that the owner has given them. */
  bindDevice(device: SimulatedDevice, category: Category, sharedFrom?: Binding) {
    const id = this.createId('device');
    const { nickName, childDevices } = sharedFrom ? toDeviceRecord(sharedFrom) : device.record;
    const channels = childDevices?.map((c, i) => ({ ...c, businessId: `${id}-${i + 1}` }));
    const binding = { id, device, category, nickName, channels, sharedFrom };
    this.bindings.push(binding);
    return binding;
  }

  isInAnyAccount(device: SimulatedDevice) {
    return this.bindings.some(b => b.device === device);
  }

  /** Removes a device from an account. If the account owns the device, its shares end too. */
  removeBinding(binding: Binding) {
    if (!binding.sharedFrom) removePairing(binding.device);
    this.bindings = this.bindings.filter(b => b !== binding && b.sharedFrom !== binding);
  }
}
