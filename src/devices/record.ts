/** What the back end says of one device that is bound to the account or shared with it. */
export interface DeviceRecord {
  /** The binding of this user to this device: requests about the device carry it. */
  businessId: string;
  /** Hex pairs joined by ":"; every topic of the device is made from it. A channel adds "_" and its number from 1. */
  macAddress: string;
  nickName: string;
  /** The route that opens the device's screen. */
  controllerURL: string;
  productClassifyBusinessId: string;
  productBusinessId: string;
  /** 1 when `childDevices` holds channels. */
  isHaveChild?: number;
  childDevices?: DeviceRecord[];
  /** True when another account shares the device with this one. */
  share?: boolean;
  shareUserPhone?: string;
  /** Bus address of a power supply behind a master unit. */
  deviceAddress?: number;
  /** Latest firmware of the Wi-Fi module, and where to load it from. */
  guJianBanBen?: string;
  guJianDownLoadUrl?: string;
  guJianVersion?: string;
}

/** A category of the account's devices. */
export interface UserDeviceClassify {
  businessId: string;
  name: string;
}

/** What the list hands to a device's screen. */
export interface DeviceParams {
  shebeiValue: DeviceRecord;
  /** The category that it was opened from; empty after a search. */
  fname: string;
  title: string;
  /** The header's button, once the screen has put it there. */
  navigateCaoZuoPress: () => void;
}
