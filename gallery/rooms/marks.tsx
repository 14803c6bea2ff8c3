/** Icons, marks and pictures in motion. */
import type { ComponentType } from 'react';
import { StyleSheet, View } from 'react-native';

import LoadingPage from '../../src/accounts/signIn/LoadingPage';
import { ClockIcons } from '../../src/devices/clock/ClockIcons';
import { RotatingArrow } from '../../src/devices/clock/weather/RotatingArrow';
import { PowerIcons } from '../../src/devices/group/PowerIcons';
import { WorkStateIcon } from '../../src/devices/kit/page/WorkStateIcon';
import * as ble from '../../src/widgets/bluetooth/BleIcons';
import { RadarScan, SignalStrength } from '../../src/widgets/bluetooth/RadarScan';
import { AuroraStyleView } from '../../src/widgets/brand/AuroraStyleView';
import { VelmoraxLoading } from '../../src/widgets/brand/VelmoraxLoading';
import { EmptyState } from '../../src/widgets/EmptyState';
import { Instruction } from '../../src/widgets/Instruction';
import { Badge } from '../../src/widgets/marks/Badge';
import { Pill } from '../../src/widgets/marks/Pill';
import { Icon } from '../../src/widgets/Icon';
import { icons } from '../../src/widgets/icons';
import { colors, tones } from '../../src/widgets/theme';
import { exhibit, type Exhibit } from '../exhibit';
import { showCall } from '../owner';

const small = { small: true };
/**
 * `Object.keys` is typed as plain strings, so the cast restores the names, and `render` can pass
 * the choice on as a valid icon or tone. The object's first key becomes the default choice.
 */
const listKeys = <T extends object>(object: T) => Object.keys(object) as (keyof T & string)[];

/** Their own colour is white. */
const whiteIcons = new Set(['PauseIcon', 'BatchIcon', 'TabBatchIcon', 'ModeListIcon', 'ModeGridIcon', 'ModeCardIcon']);

/**
 * Turns a whole set of icon components into one exhibit with the component names as choices, so an
 * icon added to the set appears without a change here. Every member of the set must therefore be a
 * component that accepts `size` and `color`.
 */
const createIconSetExhibit = (
  name: string,
  iconComponents: Readonly<Record<string, ComponentType<{ size?: number; color?: string }>>>,
) =>
  exhibit(
    name,
    { icon: Object.keys(iconComponents), size: [undefined, 48], color: [undefined, colors.teal] },
    ({ icon, ...chosen }) => {
      // The choices are the keys of this same object, so the lookup finds a component. The capital
      // letter matters: JSX would take a lowercase name for a built-in element.
      const IconInSet = iconComponents[icon]!;
      // The dark ground appears only if the icon is white by itself and no colour is chosen.
      // PauseIcon gets it by default, but not in teal, where it can be seen without it. A `false`
      // in the style list is ignored.
      return (
        <View style={[styles.icon, !chosen.color && whiteIcons.has(icon) && styles.darkBackground]}>
          <IconInSet {...chosen} />
        </View>
      );
    },
    small,
  );

/**
 * Takes the two helper functions out of the module's exports, because the exhibit would otherwise
 * offer them as icons and try to render them. Another export that isn't an icon component has to
 * be taken out here as well.
 */
const { parseRssi: _, rssiLevel: __, ...BleIcons } = ble;

/**
 * Ordered from the strongest signal to the weakest. RadarScan gets the first 3, 1 or 0 of them, so
 * the device with the id "A4:C1", which `connectingId` can name, is there unless the list is
 * empty.
 */
const foundDevices = [
  { id: 'A4:C1', name: 'Velmorax speaker', rssi: -48 },
  { id: 'B7:09', name: 'Kitchen', rssi: -63 },
  { id: 'C2:5E', name: 'A module with quite a long name', rssi: -81 },
];

/**
 * Some choices are adjusted in `render` so that their effect can be seen. Choosing `dimColor` for
 * the loading animation forces the "flow" variant even if "bounce" is chosen, and a
 * `backgroundColor` forces `fullscreen`. Badge gets either a text or an icon, never both.
 * EmptyState gets one line or two, depending on `hint`. The `rssi` choices mix whole numbers, a
 * fraction, a text with its unit and `undefined`, to show how SignalStrength handles each form.
 */
export const marks: Exhibit[] = [
  exhibit(
    'Picture',
    { name: listKeys(icons), size: [24, 48], color: [undefined, colors.accent] },
    chosen => <Icon {...chosen} />,
    small,
  ),
  createIconSetExhibit('BleIcons', BleIcons),
  exhibit(
    'SignalIcon',
    {
      level: [2, undefined, 1, 3],
      size: [undefined, 48],
      color: [undefined, colors.good],
      dimColor: [undefined, colors.faint],
    },
    chosen => <BleIcons.SignalIcon {...chosen} />,
    small,
  ),
  createIconSetExhibit('PowerIcons', PowerIcons),
  createIconSetExhibit('ClockIcons', ClockIcons),
  exhibit(
    'WorkPicture',
    {
      icon: ['heat', 'heatOff', 'cool', 'coolOff', 'humidify', 'dehumidify', 'pump', 'standby'],
      activity: [undefined, 'warm', 'cool'],
      size: [32, 64],
      color: [undefined, colors.accent],
    },
    chosen => <WorkStateIcon {...chosen} />,
    small,
  ),
  exhibit(
    'Badge',
    { tone: listKeys(tones), holds: ['picture', 'text'], size: [undefined, 52] },
    ({ holds, ...chosen }) => <Badge {...chosen} {...(holds === 'text' ? { text: 'V' } : { icon: 'supply' })} />,
    small,
  ),
  exhibit('Pill', { tone: listKeys(tones), text: ['Bound', '已绑定'] }, chosen => <Pill {...chosen} />, small),
  exhibit('Empty', { icon: ['devices', 'search'], hint: [true, false] }, ({ icon, hint }) => (
    <EmptyState icon={icon} lines={['No devices here', ...(hint ? ['Add one with the button below'] : [])]} />
  )),
  exhibit(
    'Instruction',
    { icon: ['bluetooth', 'phone'] },
    chosen => <Instruction {...chosen} text="Hold the button for three seconds, until the light flashes." />,
    { hasOwnBackground: true },
  ),
  exhibit(
    'VelmoraxLoading',
    {
      variant: ['bounce', 'flow'],
      text: ['Velmorax', 'V'],
      size: [28, 56],
      color: [undefined, colors.teal],
      dimColor: [undefined, colors.border],
      duration: [undefined, 3000],
      gap: [2, 12],
      lift: [undefined, 0, 30],
      fullscreen: [false, true],
      backgroundColor: [undefined, colors.coolSoft],
      textStyle: [undefined, 'italic'],
      style: [undefined, 'padded'],
    },
    ({ variant, fullscreen, textStyle, style, ...chosen }) => (
      <View style={styles.animationBox}>
        <VelmoraxLoading
          {...chosen}
          // Each of these two colours has its own form to be seen in.
          variant={chosen.dimColor ? 'flow' : variant}
          fullscreen={fullscreen || chosen.backgroundColor !== undefined}
          textStyle={textStyle && { fontStyle: textStyle }}
          style={style && { padding: 12, backgroundColor: colors.accentSoft }}
        />
      </View>
    ),
  ),
  exhibit('LoadingPage', {}, () => (
    <View style={styles.animationBox}>
      <LoadingPage />
    </View>
  )),
  exhibit('AuroraStyleView', {}, () => (
    <View style={styles.tile}>
      <AuroraStyleView />
    </View>
  )),
  exhibit(
    'RotatingArrow',
    { angle: [0, 45, 180, 360] },
    chosen => (
      <View style={styles.arrowBox}>
        <RotatingArrow {...chosen} />
      </View>
    ),
    small,
  ),
  exhibit(
    'RadarScan',
    { devices: [3, 1, 0], scanning: [true, false], connectingId: ['', 'A4:C1'] },
    ({ devices, ...chosen }) => (
      <RadarScan
        {...chosen}
        devices={foundDevices.slice(0, devices)}
        emptyText="Nothing found"
        onPressDevice={showCall('onPressDevice')}
      />
    ),
  ),
  exhibit(
    'SignalStrength',
    { rssi: [-48, -72.5, -81, '-90 dBm', undefined], size: [17, 32] },
    chosen => <SignalStrength {...chosen} />,
    small,
  ),
];

/**
 * `alignSelf` keeps the box of an icon as narrow as the icon, so the dark ground doesn't stretch
 * across the whole row. The fixed sizes of the other boxes give room to content that may fill its
 * parent.
 */
const styles = StyleSheet.create({
  icon: { alignSelf: 'flex-start', padding: 6, borderRadius: 8 },
  darkBackground: { backgroundColor: colors.accent },
  animationBox: { height: 140, justifyContent: 'center' },
  tile: { width: 96, height: 96 },
  arrowBox: { width: 64, height: 64, alignItems: 'center', justifyContent: 'center' },
});
