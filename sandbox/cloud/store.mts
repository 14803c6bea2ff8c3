/** The data of the simulated back end: accounts, their categories, and the devices in them. */
import type { DeviceRecord } from '../../src/devices/record.ts';
import type { SimulatedDevice } from '../types.mts';
import { Ledger } from './credits/Ledger.mts';
import type { TimerRecord } from './timers/timerRecord.mts';

export interface Account {
  id: string;
  /**
   * The dial code, "-" and the phone number or e-mail address, such as "+86-13800138000". A sub-account has a name
   * instead of the phone number.
   */
  phone: string;
  password: string;
  /** Whether this is the visitor account, which can't change anything. */
  visitor?: boolean;
  /** A cancelled account is kept, so that nobody can register its phone number or e-mail address again. */
  cancelled?: boolean;
  /** Only for a sub-account: the account that created it. */
  parent?: Account;
  /** Only for a sub-account: its display name. */
  userName?: string;
  /** Only for a sub-account: the categories of `parent` that the sub-account can use. */
  grantedCategories: Set<Category>;
  /** The id of the user's WeChat account. `null` until the user links WeChat with the app. */
  wxOpenId: string | null;
  /**
   * Another id of the same user in WeChat, for alarm notices. `null` until the user follows the manufacturer in WeChat.
   */
  gzhOpenId: string | null;
}

/** A group of devices in an account, such as "Home". Each device is in one category. */
export interface Category {
  id: string;
  name: string;
  owner: Account;
  /** Categories are listed in ascending order of this number. */
  sort: number;
}

/** Connects a device with an account. The account either owns the device, or has received it as a share. */
export interface Binding {
  id: string;
  device: SimulatedDevice;
  category: Category;
  nickName: string;
  channels?: DeviceRecord[];
  /** The owner's binding, if this account has received the device as a share. */
  sharedFrom?: Binding;
}

/** An entry in a list for alarm notices: a receiver, or an alarm that causes a notice. */
interface Property {
  businessId: string;
  deviceBusinessId: string;
  /** The number of the list that contains this entry. `noticeEndpoints.mts` explains the lists. */
  type: string;
  propertiesValue: string;
}

/**
 * The name of the category for devices that other users have shared with this account. While the category is empty, the
 * back end doesn't return it to the app.
 */
export const RECEIVED_CATEGORY = '接收到的分享设备';

/**
 * The sandbox has a second account, which belongs to a friend of the main user. This is the name of the friend's only
 * category. Devices that start in this category aren't shared with the main account.
 */
export const FRIEND_CATEGORY = '我的设备';

/** Ends the pairing of a weather clock, or the request for one. This applies to both clocks. */
export function removePairing({ pairing }: SimulatedDevice) {
  if (!pairing) return;
  pairing.recipient.pairing = undefined;
  pairing.applicant.pairing = undefined;
}

/** Creates the device record that the back end returns to the account of this binding. */
export function toDeviceRecord({ id, device, nickName, channels, sharedFrom }: Binding): DeviceRecord {
  const ownerFields = sharedFrom && { shareUserPhone: sharedFrom.category.owner.phone };
  const { guJianBanBen, guJianDownLoadUrl } = device.record;
  /** The fields that the records of the device and of its channels have in common. */
  const commonFields = { guJianBanBen, guJianDownLoadUrl, share: Boolean(sharedFrom), ...ownerFields };
  const childDevices = channels?.map(channel => ({ ...channel, ...commonFields }));
  return { ...device.record, businessId: id, nickName, childDevices, ...commonFields };
}

export class Store {
  accounts: Account[] = [];
  categories: Category[] = [];
  /** The devices in the accounts of all users. */
  bindings: Binding[] = [];
  /** All simulated devices, including those that aren't in any account. */
  knownDevices: SimulatedDevice[] = [];
  timers: TimerRecord[] = [];
  properties: Property[] = [];
  /**
   * The kinds of alarm notices that are switched on. Each entry consists of the id of a device, a space and the kind of
   * notice, such as "device-7 smsNotice".
   */
  readonly enabledNotices = new Set<string>();
  readonly ledger = new Ledger();
  /** The signed-in accounts, by their token. */
  readonly tokens = new Map<string, Account>();
  /** The last verification code sent to each phone number or e-mail address. */
  readonly codes = new Map<string, string>();
  #lastIdNumber = 0;

  createId(kind: string) {
    this.#lastIdNumber++;
    return `${kind}-${this.#lastIdNumber}`;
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
    const category = { id, name, owner, sort: this.#lastIdNumber };
    this.categories.push(category);
    return category;
  }

  /** Returns the owner's category with this name. Creates it if it doesn't exist. */
  findOrAddCategory(owner: Account, name: string) {
    return this.categories.find(c => c.owner === owner && c.name === name) ?? this.addCategory(owner, name);
  }

  /** Returns the categories that the account can see, sorted by `sort`. */
  listCategories(account: Account) {
    const isAccessible = (category: Category) =>
      account.parent ? account.grantedCategories.has(category) : category.owner === account;
    const isShown = (category: Category) =>
      category.name !== RECEIVED_CATEGORY || this.bindings.some(b => b.category === category);
    return this.categories.filter(c => isAccessible(c) && isShown(c)).toSorted((a, b) => a.sort - b.sort);
  }

  /**
   * Adds a device to an account. If the device is shared, it and its channels get the same names as in the owner's
   * account.
   */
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

  /**
   * Removes a device from an account. If the account owns the device, this also removes it from the accounts of all
   * users with whom it was shared.
   */
  removeBinding(binding: Binding) {
    if (!binding.sharedFrom) removePairing(binding.device);
    this.bindings = this.bindings.filter(b => b !== binding && b.sharedFrom !== binding);
  }
}
