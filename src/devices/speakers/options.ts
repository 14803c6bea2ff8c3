/** The sources, loop modes and effects that a speaker offers, in the order in which its screen shows them. */
import type { ReactNode } from 'react';

import type { TextKey } from '../../shell/i18n';
import {
  AuxIcon,
  BluetoothIcon,
  type IconProps,
  LongArrowRightIcon,
  LoopOneIcon,
  PlayOneIcon,
  RandomIcon,
  RepeatIcon,
  SdIcon,
  SoundCardIcon,
  UsbIcon,
} from '../../widgets/bluetooth/BleIcons';
import { commands, newerCommands } from './frames/outgoing';

export interface SpeakerOption {
  labelKey: TextKey;
  /** An icon component, or the heights of the bars for `SpectrumIcon`. */
  icon: ((props: IconProps) => ReactNode) | number[];
  /** The code of this option in a status frame. */
  code: string;
  /** A second code with the same meaning. */
  aliasCode?: string;
  /** The command frame that selects this option, without its checksum. */
  frame: string;
  /** The name of this option in the JSON protocol. */
  value: string;
}

// prettier-ignore
export const SOURCE_OPTIONS: readonly SpeakerOption[] = [
  { labelKey: 'SC1000278', icon: SdIcon, code: '03', frame: commands.laiYuanSD, value: 'sd' },
  { labelKey: 'SC1000279', icon: UsbIcon, code: '04', frame: commands.laiYuanUPan, value: 'usb' },
  { labelKey: 'SC1000280', icon: BluetoothIcon, code: '14', frame: commands.laiYuanLanYa, value: 'bt' },
  { labelKey: 'SC1000281', icon: SoundCardIcon, code: '17', aliasCode: '15', frame: commands.laiYuanShengKa, value: 'soundcard' },
  { labelKey: 'SC1000282', icon: AuxIcon, code: '16', frame: commands.laiYuanAUX, value: 'aux' },
];

export const LOOP_OPTIONS: readonly SpeakerOption[] = [
  { labelKey: 'SC1000284', icon: RepeatIcon, code: '0F', frame: commands.quanBuXunHuan, value: 'all' },
  { labelKey: 'SC1000285', icon: PlayOneIcon, code: '10', frame: commands.danQuBoFang, value: 'single' },
  { labelKey: 'SC1000286', icon: LoopOneIcon, code: '11', frame: commands.danQuXunHuan, value: 'singleLoop' },
  { labelKey: 'SC1000287', icon: RandomIcon, code: '12', frame: commands.suiJiBoFang, value: 'shuffle' },
  { labelKey: 'SC1000288', icon: LongArrowRightIcon, code: '13', frame: commands.shunXuBoFang, value: 'order' },
];

export const EFFECT_OPTIONS: readonly SpeakerOption[] = [
  { labelKey: 'SC1000290', icon: [6, 9, 12, 9, 6], code: '09', frame: commands.yinXiaoZhengChang, value: 'normal' },
  { labelKey: 'SC1000291', icon: [12, 7, 4, 8, 12], code: '0A', frame: commands.yinXiaoYaoGun, value: 'rock' },
  { labelKey: 'SC1000292', icon: [5, 12, 9, 12, 5], code: '0B', frame: commands.yinXiaoLiuXing, value: 'pop' },
  { labelKey: 'SC1000293', icon: [12, 5, 9, 5, 12], code: '0C', frame: commands.yinXiaoGuDian, value: 'classical' },
  { labelKey: 'SC1000294', icon: [9, 4, 11, 6, 10], code: '0D', frame: commands.yinXiaoJueShi, value: 'jazz' },
  { labelKey: 'SC1000295', icon: [7, 10, 6, 10, 7], code: '0E', frame: commands.yinXiaoXiangCun, value: 'country' },
  { labelKey: 'LANYA自定义', icon: [4, 10, 12, 10, 4], code: '0F', frame: newerCommands.customEffect, value: 'custom' },
];

/** For firmware that doesn't support the custom effect. */
export const effectsWithoutCustom = EFFECT_OPTIONS.filter(({ value }) => value !== 'custom');
