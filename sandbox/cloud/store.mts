/** What the cloud remembers: accounts, their categories, and which account holds which device. */
import type { DeviceRecord } from '../../src/devices/record.ts';
import type { VirtualDevice } from '../types.mts';
import { Ledger } from './credits/Ledger.mts';
import type { TimerRecord } from './timers/record.mts';

export interface Account {
  id: string;
  /** Dial code, "-", and the mobile number or e-mail address. */
  phone: string;
  password: string;
  /** The visitor looks around and changes nothing. */
  visitor?: boolean;
  /** A cancelled account keeps its number or address occupied. */
  cancelled?: boolean;
  /** A sub-account has a name, and manages those categories of its parent that it was granted. */
  parent?: Account;
  userName?: string;
  grantedCategories: Set<Category>;
  /** The user's WeChat ids: one given by the app, one by the maker's service account. */
  wxOpenId: string | null;
  gzhOpenId: string | null;
}

export interface Category {
  id: string;
  name: string;
  owner: Account;
  sort: number;
}

/** One account's hold on one device. */
export interface Binding {
  id: string;
  device: VirtualDevice;
  category: Category;
  nickName: string;
  channels?: DeviceRecord[];
  /** The owner's binding, when the device is only shared with this account. */
  sharedFrom?: Binding;
}

/** A receiver of a device's alarms, or an alarm that goes out on a channel: `type` says which list it is on. */
interface Property {
  businessId: string;
  deviceBusinessId: string;
  type: string;
  propertiesValue: string;
}

/** The category that collects what others share; it shows itself only while it holds a device. */
export const RECEIVED_CATEGORY = '接收到的分享设备';

/** Seeds of this category belong to the second account alone. */
export const FRIEND_CATEGORY = '我的设备';

export function unpair({ pairing }: VirtualDevice) {
  if (pairing) pairing.applicant.pairing = pairing.recipient.pairing = undefined;
}

/** What the back end hands out of a device that an account holds. */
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
  /** All that the maker has built, in an account or not. */
  knownDevices: VirtualDevice[] = [];
  timers: TimerRecord[] = [];
  properties: Property[] = [];
  /** The notice channels that are switched on, each as the device's id, a blank and the channel's flag. */
  readonly enabledNotices = new Set<string>();
  readonly ledger = new Ledger();
  readonly tokens = new Map<string, Account>();
  /** The last verification code sent to each number or address. */
  readonly codes = new Map<string, string>();
  #ids = 0;

  createId(kind: string) {
    return `${kind}-${++this.#ids}`;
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

  /** Ends an account with all that it holds; a sub-account leaves no trace. */
  cancelAccount(account: Account) {
    for (const child of this.accounts.filter(a => a.parent === account)) this.cancelAccount(child);
    account.cancelled = true;
    if (account.parent) this.accounts = this.accounts.filter(a => a !== account);
    for (const [token, owner] of this.tokens) if (owner === account) this.tokens.delete(token);
    for (const binding of this.bindings) if (binding.category.owner === account) this.releaseBinding(binding);
    this.categories = this.categories.filter(c => c.owner !== account);
  }

  addCategory(owner: Account, name: string) {
    const id = this.createId('category');
    const category = { id, name, owner, sort: this.#ids };
    this.categories.push(category);
    return category;
  }

  /** The owner's category of that name, made when missing. */
  findOrAddCategory(owner: Account, name: string) {
    return this.categories.find(c => c.owner === owner && c.name === name) ?? this.addCategory(owner, name);
  }

  listCategories(account: Account) {
    const all = this.categories.filter(c => (account.parent ? account.grantedCategories.has(c) : c.owner === account));
    return all
      .filter(c => c.name !== RECEIVED_CATEGORY || this.bindings.some(b => b.category === c))
      .toSorted((a, b) => a.sort - b.sort);
  }

  /** A shared device, and each of its channels, comes under the name that its owner has given it. */
  bindDevice(device: VirtualDevice, category: Category, sharedFrom?: Binding) {
    const id = this.createId('device');
    const { nickName, childDevices } = sharedFrom ? toDeviceRecord(sharedFrom) : device.record;
    const channels = childDevices?.map((c, i) => ({ ...c, businessId: `${id}-${i + 1}` }));
    const binding = { id, device, category, nickName, channels, sharedFrom };
    this.bindings.push(binding);
    return binding;
  }

  isBound(device: VirtualDevice) {
    return this.bindings.some(b => b.device === device);
  }

  /** Ends a hold on a device, and with an owner's hold all that was shared from it. */
  releaseBinding(binding: Binding) {
    if (!binding.sharedFrom) unpair(binding.device);
    this.bindings = this.bindings.filter(b => b !== binding && b.sharedFrom !== binding);
  }
}
