/**
 * The results of a Bluetooth search as a radar, on which each device is a button, and a signal strength meter for
 * lists.
 */
import { useEffect, useState } from 'react';
import { ActivityIndicator, Animated, Easing, Pressable, StyleSheet, View } from 'react-native';
import { Circle, Defs, Line, LinearGradient, Path, Stop, Svg } from 'react-native-svg';

import { supportsNativeDriver } from '../../platform/display/supportsNativeDriver';
import { t } from '../../shell/i18n';
import { BluetoothIcon, parseRssi, rssiLevel, SignalIcon } from './BleIcons';
import { nameGap, nameHeight, getNameMargins, radarLayout, type ScanDevice, spotSize, spotTop } from './radarLayout';
import { usePageSize } from '../usePageSize';
import { useRecentlyMoved } from '../useRecentlyMoved';
import { TapGuardedRow } from '../TapGuardedRows';
import { AnnouncedText } from '../AnnouncedText';
import { Text } from '../Text';
import { colors, font, cardPadding } from '../theme';

const { accent } = colors;
/** The largest width of the radar, in points. The drawings use this size and are scaled down on narrow phones. */
const designSize = 340;
const center = designSize / 2;
const viewBox = `0 0 ${designSize} ${designSize}`;

export interface RadarScanProps {
  /** The found devices, in the order of discovery. */
  devices?: readonly ScanDevice[];
  /** The device that the app is connecting to. Meanwhile, no device can be tapped. */
  connectingId?: string;
  scanning?: boolean;
  /** Shown below the radar when a search has found nothing. */
  emptyText?: string;
  onPressDevice?: (device: ScanDevice) => void;
}

const noDevices: readonly ScanDevice[] = [];

export function RadarScan({
  devices = noDevices,
  connectingId = '',
  scanning = false,
  emptyText = '',
  onPressDevice,
}: RadarScanProps) {
  const radarSize = Math.min(usePageSize().width - 2 * cardPadding, designSize);
  const { labelWidth, spots } = radarLayout(devices, radarSize);
  const disc = [styles.disc, { width: radarSize, height: radarSize }];
  // A new device moves all the others, so the whole radar ignores taps for a moment. It counts as one item, which
  // "moves" whenever the number of devices changes.
  const recentlyMoved = useRecentlyMoved([{ id: 'all', top: 0, column: devices.length }], devices.length);
  return (
    <TapGuardedRow ignoresTaps={recentlyMoved.size > 0} style={styles.radar}>
      <View style={[disc, styles.raised]}>
        <View style={[disc, styles.clipped]}>
          <Rings radarSize={radarSize} />
          <Sweep radarSize={radarSize} />
        </View>
        {devices.map((device, n) => (
          <DeviceSpot
            key={device.id}
            device={device}
            {...spots[n]!}
            labelWidth={labelWidth}
            radarSize={radarSize}
            connecting={connectingId === device.id}
            disabled={connectingId !== ''}
            onPress={() => onPressDevice?.(device)}
          />
        ))}
        <View style={styles.center}>
          <BluetoothIcon size={22} color={accent} />
        </View>
      </View>
      {scanning || devices.length === 0 ? (
        <View style={styles.status}>
          {scanning ? <View style={styles.dot} /> : null}
          <AnnouncedText style={styles.statusText}>{scanning ? t('正在发现设备') : emptyText}</AnnouncedText>
        </View>
      ) : null}
    </TapGuardedRow>
  );
}

const Rings = ({ radarSize }: { radarSize: number }) => (
  <Svg width={radarSize} height={radarSize} viewBox={viewBox} style={styles.layer}>
    {[0.33, 0.66].map(fraction => (
      <Circle key={fraction} cx={center} cy={center} r={fraction * center} {...ringStyle} />
    ))}
    <Circle cx={center} cy={center} r={center - 8} {...ringStyle} strokeDasharray="4 7" />
    <Line x1={0.06 * center} x2={1.94 * center} y1={center} y2={center} {...ringStyle} />
    <Line y1={0.06 * center} y2={1.94 * center} x1={center} x2={center} {...ringStyle} />
  </Svg>
);
const ringStyle = { stroke: accent, strokeOpacity: 0.28, fill: 'none' };

/** Returns the SVG path of a sector that has this angle and ends at 12 o'clock. */
function sectorPath(degrees: number) {
  const angle = (-degrees * Math.PI) / 180;
  const x = center + center * Math.sin(angle);
  const y = center - center * Math.cos(angle);
  return `M${center} ${center}L${x} ${y}A${center} ${center} 0 0 1 ${center} 0Z`;
}

/** The sector that rotates like the beam of a radar. */
function Sweep({ radarSize }: { radarSize: number }) {
  const [rotation] = useState(() => new Animated.Value(0));
  useEffect(() => {
    const animation = Animated.loop(
      Animated.timing(rotation, {
        toValue: 1,
        duration: 3600,
        easing: Easing.linear,
        useNativeDriver: supportsNativeDriver,
        isInteraction: false,
      }),
    );
    animation.start();
    return () => animation.stop();
  }, [rotation]);
  const rotate = rotation.interpolate({ inputRange: [0, 1], outputRange: ['0deg', '360deg'] });
  return (
    <Animated.View style={[styles.layer, { width: radarSize, height: radarSize, transform: [{ rotate }] }]}>
      <Svg width={radarSize} height={radarSize} viewBox={viewBox}>
        <Defs>
          <LinearGradient id="radar-tail" x1="0" y1="1" x2="1" y2="0">
            <Stop offset="0" stopColor={accent} stopOpacity={0} />
            <Stop offset="1" stopColor={accent} stopOpacity={0.3} />
          </LinearGradient>
        </Defs>
        <Path d={sectorPath(54)} fill="url(#radar-tail)" />
        <Path d={sectorPath(30)} fill={accent} fillOpacity={0.08} />
        <Path d={sectorPath(14)} fill={accent} fillOpacity={0.12} />
        <Line x1={center} y1={center} x2={center} y2={8} stroke={accent} strokeOpacity={0.8} strokeWidth={2} />
      </Svg>
    </Animated.View>
  );
}

/** If devices overlap, the one with the strongest signal is on top, because the user probably wants that one. */
function getStackingOrder({ rssi }: ScanDevice): number {
  const dBm = parseRssi(rssi);
  // Phones report at least -127 dBm, and a negative `zIndex` would place the device behind the radar.
  return Number.isNaN(dBm) ? 0 : Math.max(0, Math.round(dBm) + 128);
}

interface DeviceSpotProps {
  device: ScanDevice;
  left: `${string}%`;
  top: `${string}%`;
  labelWidth: number;
  radarSize: number;
  connecting: boolean;
  disabled: boolean;
  onPress: () => void;
}

/** A device on the radar. When it appears, it fades in, and a ring spreads from it once. */
function DeviceSpot({ device, left, top, labelWidth, radarSize, connecting, disabled, onPress }: DeviceSpotProps) {
  const [{ scale, opacity, ringProgress }] = useState(() => ({
    scale: new Animated.Value(0.5),
    opacity: new Animated.Value(0),
    ringProgress: new Animated.Value(0),
  }));
  useEffect(() => {
    const entryConfig = { toValue: 1, useNativeDriver: supportsNativeDriver, isInteraction: false };
    const animation = Animated.parallel([
      Animated.spring(scale, { ...entryConfig, friction: 6, tension: 90 }),
      Animated.timing(opacity, { ...entryConfig, duration: 220 }),
      Animated.timing(ringProgress, { ...entryConfig, duration: 1500, easing: Easing.out(Easing.quad) }),
    ]);
    animation.start();
    return () => animation.stop();
  }, [scale, opacity, ringProgress]);
  return (
    <Animated.View
      style={[
        styles.spot,
        { left, top, width: labelWidth, marginLeft: -labelWidth / 2, opacity, transform: [{ scale }] },
        { zIndex: getStackingOrder(device) },
      ]}
    >
      <Animated.View
        style={[
          styles.spreadingRing,
          {
            opacity: ringProgress.interpolate({ inputRange: [0, 0.12, 1], outputRange: [0, 0.5, 0] }),
            transform: [{ scale: ringProgress.interpolate({ inputRange: [0, 1], outputRange: [1, 2.2] }) }],
          },
        ]}
      />
      <Pressable
        role="button"
        aria-label={device.name ?? device.id}
        aria-busy={connecting}
        disabled={disabled}
        onPress={onPress}
        style={({ pressed }) => [styles.target, pressed && { opacity: 0.7 }]}
      >
        <View style={[styles.circle, connecting && { borderColor: accent }]}>
          {connecting ? <ActivityIndicator size="small" color={accent} /> : <BluetoothIcon size={20} color={accent} />}
        </View>
        {device.name ? (
          <Text numberOfLines={2} style={[styles.name, getNameMargins({ left, top }, labelWidth, radarSize)]}>
            {device.name}
          </Text>
        ) : null}
      </Pressable>
    </Animated.View>
  );
}

export function SignalStrength({ rssi, size = 17 }: { rssi?: number | string | null; size?: number }) {
  const dBm = parseRssi(rssi);
  return (
    <View style={styles.meter}>
      <SignalIcon size={size} level={rssiLevel(rssi)} />
      <Text style={styles.dBm}>{Number.isNaN(dBm) ? '--' : String(Math.round(dBm))}</Text>
      <Text style={styles.unit}>dBm</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  radar: { alignItems: 'center', gap: 18 },
  disc: { borderRadius: center, backgroundColor: colors.card },
  raised: { boxShadow: '0 8px 28px rgba(232,137,27,0.16)' },
  clipped: { overflow: 'hidden', borderWidth: 1, borderColor: 'rgba(254,162,54,0.3)' },
  layer: { position: 'absolute', left: -1, top: -1, pointerEvents: 'none' },
  center: {
    position: 'absolute',
    left: '50%',
    top: '50%',
    margin: -22,
    width: 44,
    height: 44,
    borderRadius: 22,
    borderWidth: 3,
    borderColor: '#FFE9CF',
    backgroundColor: colors.card,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  spot: { position: 'absolute', marginTop: spotTop, alignItems: 'center' },
  target: { alignItems: 'center', gap: nameGap },
  circle: {
    width: spotSize,
    height: spotSize,
    borderRadius: spotSize / 2,
    borderWidth: 2,
    borderColor: '#FFDFB8',
    backgroundColor: colors.card,
    alignItems: 'center',
    justifyContent: 'center',
  },
  spreadingRing: {
    position: 'absolute',
    top: 0,
    width: spotSize,
    height: spotSize,
    borderRadius: spotSize / 2,
    borderWidth: 2,
    borderColor: accent,
    pointerEvents: 'none',
  },
  name: {
    fontSize: font.tiny,
    lineHeight: nameHeight / 2,
    textAlign: 'center',
    paddingHorizontal: 4,
    borderRadius: 6,
    overflow: 'hidden',
    backgroundColor: 'rgba(255,255,255,0.92)',
  },
  status: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8, minHeight: 20 },
  dot: { width: 7, height: 7, borderRadius: 4, backgroundColor: accent },
  statusText: { flexShrink: 1, lineHeight: 20, color: colors.quiet, fontSize: font.small },
  meter: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  dBm: { minWidth: 20, textAlign: 'right', fontSize: font.small, fontWeight: '600', fontVariant: ['tabular-nums'] },
  unit: { color: colors.quiet, fontSize: font.tiny },
});
