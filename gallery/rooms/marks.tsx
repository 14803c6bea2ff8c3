/** Icons, marks and pictures in motion. */
import type { ComponentType } from 'react';
import { StyleSheet, View } from 'react-native';

import LoadingPage from '../../src/accounts/signIn/LoadingPage';
import { ClockIcons } from '../../src/devices/clock/ClockIcons';
import { RotatingArrow } from '../../src/devices/clock/weather/RotatingArrow';
import { PowerIcons } from '../../src/devices/group/PowerIcons';
import { WorkPicture } from '../../src/devices/kit/page/WorkPicture';
import * as ble from '../../src/widgets/bluetooth/BleIcons';
import { RadarScan, SignalStrength } from '../../src/widgets/bluetooth/bleScan';
import { AuroraStyleView } from '../../src/widgets/brand/AuroraStyleView';
import { VelmoraxLoading } from '../../src/widgets/brand/VelmoraxLoading';
import { Empty } from '../../src/widgets/Empty';
import { Instruction } from '../../src/widgets/Instruction';
import { Badge } from '../../src/widgets/marks/Badge';
import { Pill } from '../../src/widgets/marks/Pill';
import { Picture } from '../../src/widgets/Picture';
import { pictures } from '../../src/widgets/pictures';
import { colors, tones } from '../../src/widgets/theme';
import { exhibit, type Exhibit } from '../exhibit';
import { told } from '../owner';

const small = { small: true };
const keysOf = <T extends object>(of: T) => Object.keys(of) as (keyof T & string)[];

/** Their own colour is white. */
const whiteIcons = new Set(['PauseIcon', 'BatchIcon', 'TabBatchIcon', 'ModeListIcon', 'ModeGridIcon', 'ModeCardIcon']);

const icons = (name: string, set: Readonly<Record<string, ComponentType<{ size?: number; color?: string }>>>) =>
  exhibit(
    name,
    { icon: Object.keys(set), size: [undefined, 48], color: [undefined, colors.teal] },
    ({ icon, ...chosen }) => {
      const Icon = set[icon]!;
      return (
        <View style={[styles.icon, !chosen.color && whiteIcons.has(icon) && styles.dark]}>
          <Icon {...chosen} />
        </View>
      );
    },
    small,
  );

const { readRssi: _, rssiLevel: __, ...BleIcons } = ble;

const found = [
  { id: 'A4:C1', name: 'Velmorax speaker', rssi: -48 },
  { id: 'B7:09', name: 'Kitchen', rssi: -63 },
  { id: 'C2:5E', name: 'A module with quite a long name', rssi: -81 },
];

export const marks: Exhibit[] = [
  exhibit(
    'Picture',
    { name: keysOf(pictures), size: [24, 48], color: [undefined, colors.accent] },
    chosen => <Picture {...chosen} />,
    small,
  ),
  icons('BleIcons', BleIcons),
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
  icons('PowerIcons', PowerIcons),
  icons('ClockIcons', ClockIcons),
  exhibit(
    'WorkPicture',
    {
      picture: ['heat', 'heatOff', 'cool', 'coolOff', 'humidify', 'dehumidify', 'pump', 'standby'],
      active: [undefined, 'warm', 'cool'],
      size: [32, 64],
      color: [undefined, colors.accent],
    },
    chosen => <WorkPicture {...chosen} />,
    small,
  ),
  exhibit(
    'Badge',
    { tone: keysOf(tones), holds: ['picture', 'text'], size: [undefined, 52] },
    ({ holds, ...chosen }) => <Badge {...chosen} {...(holds === 'text' ? { text: 'V' } : { picture: 'supply' })} />,
    small,
  ),
  exhibit('Pill', { tone: keysOf(tones), text: ['Bound', '已绑定'] }, chosen => <Pill {...chosen} />, small),
  exhibit('Empty', { picture: ['devices', 'search'], hint: [true, false] }, ({ picture, hint }) => (
    <Empty picture={picture} lines={['No devices here', ...(hint ? ['Add one with the button below'] : [])]} />
  )),
  exhibit(
    'Instruction',
    { picture: ['bluetooth', 'phone'] },
    chosen => <Instruction {...chosen} text="Hold the button for three seconds, until the light flashes." />,
    { ownGround: true },
  ),
  exhibit(
    'VelmoraxLoading',
    {
      variant: ['bounce', 'flow'],
      text: ['Velmorax', 'V'],
      size: [28, 56],
      color: [undefined, colors.teal],
      dimColor: [undefined, colors.rim],
      duration: [undefined, 3000],
      gap: [2, 12],
      lift: [undefined, 0, 30],
      fullscreen: [false, true],
      backgroundColor: [undefined, colors.coolSoft],
      textStyle: [undefined, 'italic'],
      style: [undefined, 'padded'],
    },
    ({ variant, fullscreen, textStyle, style, ...chosen }) => (
      <View style={styles.stage}>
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
    <View style={styles.stage}>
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
      <View style={styles.turning}>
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
        devices={found.slice(0, devices)}
        emptyText="Nothing found"
        onPressDevice={told('onPressDevice')}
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

const styles = StyleSheet.create({
  icon: { alignSelf: 'flex-start', padding: 6, borderRadius: 8 },
  dark: { backgroundColor: colors.accent },
  stage: { height: 140, justifyContent: 'center' },
  tile: { width: 96, height: 96 },
  turning: { width: 64, height: 64, alignItems: 'center', justifyContent: 'center' },
});
