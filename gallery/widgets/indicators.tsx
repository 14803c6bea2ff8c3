/** Demos of icons, badges, animations and other indicators. */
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
import { RetryMessage } from '../../src/widgets/RetryMessage';
import { Instruction } from '../../src/widgets/Instruction';
import { Badge } from '../../src/widgets/indicators/Badge';
import { Pill } from '../../src/widgets/indicators/Pill';
import { Icon } from '../../src/widgets/Icon';
import { icons } from '../../src/widgets/icons';
import { colors, tones } from '../../src/widgets/theme';
import { createDemo, type WidgetDemo } from '../createDemo';
import { showCall } from '../simulatedScreen';

const small = { small: true };
const listKeys = <T extends object>(object: T) => Object.keys(object) as (keyof T & string)[];

/** Icons that are white by default, and need a dark background. */
const whiteIcons = new Set(['PauseIcon', 'BatchIcon', 'TabBatchIcon', 'ModeListIcon', 'ModeGridIcon', 'ModeCardIcon']);

const createIconSetDemo = (
  name: string,
  iconComponents: Readonly<Record<string, ComponentType<{ size?: number; color?: string }>>>,
) =>
  createDemo(
    name,
    { icon: Object.keys(iconComponents), size: [undefined, 48], color: [undefined, colors.teal] },
    ({ icon, ...options }) => {
      const IconInSet = iconComponents[icon]!;
      return (
        <View style={[styles.icon, !options.color && whiteIcons.has(icon) && styles.darkBackground]}>
          <IconInSet {...options} />
        </View>
      );
    },
    small,
  );

const { parseRssi: _, rssiLevel: __, ...BleIcons } = ble;

const foundDevices = [
  { id: 'A4:C1', name: 'Velmorax speaker', rssi: -48 },
  { id: 'B7:09', name: 'Kitchen', rssi: -63 },
  { id: 'C2:5E', name: 'A module with quite a long name', rssi: -81 },
];

export const indicators: WidgetDemo[] = [
  createDemo(
    'Icon',
    { name: listKeys(icons), size: [24, 48], color: [undefined, colors.accent] },
    options => <Icon {...options} />,
    small,
  ),
  createIconSetDemo('BleIcons', BleIcons),
  createDemo(
    'SignalIcon',
    {
      level: [2, undefined, 1, 3],
      size: [undefined, 48],
      color: [undefined, colors.good],
      dimColor: [undefined, colors.faint],
    },
    options => <BleIcons.SignalIcon {...options} />,
    small,
  ),
  createIconSetDemo('PowerIcons', PowerIcons),
  createIconSetDemo('ClockIcons', ClockIcons),
  createDemo(
    'WorkStateIcon',
    {
      icon: ['heat', 'heatOff', 'cool', 'coolOff', 'humidify', 'dehumidify', 'pump', 'standby'],
      activity: [undefined, 'warm', 'cool'],
      size: [32, 64],
      color: [undefined, colors.accent],
    },
    options => <WorkStateIcon {...options} />,
    small,
  ),
  createDemo(
    'Badge',
    { tone: listKeys(tones), content: ['icon', 'text'], size: [undefined, 52] },
    ({ content, ...options }) => <Badge {...options} {...(content === 'text' ? { text: 'V' } : { icon: 'supply' })} />,
    small,
  ),
  createDemo('Pill', { tone: listKeys(tones), text: ['Bound', '已绑定'] }, options => <Pill {...options} />, small),
  createDemo('EmptyState', { icon: ['devices', 'search'], hint: [true, false] }, ({ icon, hint }) => (
    <EmptyState icon={icon} lines={['No devices here', ...(hint ? ['Add one with the button below'] : [])]} />
  )),
  createDemo('RetryMessage', {}, () => <RetryMessage />),
  createDemo(
    'Instruction',
    { icon: ['bluetooth', 'phone'] },
    options => <Instruction {...options} text="Hold the button for three seconds, until the light flashes." />,
    { hasOwnBackground: true },
  ),
  createDemo(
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
    ({ variant, fullscreen, textStyle, style, ...options }) => (
      <View style={styles.animationBox}>
        <VelmoraxLoading
          {...options}
          // `dimColor` is only visible with "flow", and `backgroundColor` only with `fullscreen`.
          variant={options.dimColor ? 'flow' : variant}
          fullscreen={fullscreen || options.backgroundColor !== undefined}
          textStyle={textStyle && { fontStyle: textStyle }}
          style={style && { padding: 12, backgroundColor: colors.accentSoft }}
        />
      </View>
    ),
  ),
  createDemo('LoadingPage', {}, () => (
    <View style={styles.animationBox}>
      <LoadingPage />
    </View>
  )),
  createDemo('AuroraStyleView', {}, () => (
    <View style={styles.tile}>
      <AuroraStyleView />
    </View>
  )),
  createDemo(
    'RotatingArrow',
    { angle: [0, 45, 180, 360] },
    options => (
      <View style={styles.arrowBox}>
        <RotatingArrow {...options} />
      </View>
    ),
    small,
  ),
  createDemo(
    'RadarScan',
    { devices: [3, 1, 0], scanning: [true, false], connectingId: ['', 'A4:C1'] },
    ({ devices, ...options }) => (
      <RadarScan
        {...options}
        devices={foundDevices.slice(0, devices)}
        emptyText="Nothing found"
        onPressDevice={showCall('onPressDevice')}
      />
    ),
  ),
  createDemo(
    'SignalStrength',
    { rssi: [-48, -72.5, -81, '-90 dBm', undefined], size: [17, 32] },
    options => <SignalStrength {...options} />,
    small,
  ),
];

const styles = StyleSheet.create({
  icon: { alignSelf: 'flex-start', padding: 6, borderRadius: 8 },
  darkBackground: { backgroundColor: colors.accent },
  animationBox: { height: 140, justifyContent: 'center' },
  tile: { width: 96, height: 96 },
  arrowBox: { width: 64, height: 64, alignItems: 'center', justifyContent: 'center' },
});
