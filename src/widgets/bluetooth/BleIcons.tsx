/** The icons of the Bluetooth screens, drawn on a 24 × 24 grid, and the number of bars for a signal strength. */
import type { ReactNode } from 'react';
import { Circle, G, Path, Rect, Svg } from 'react-native-svg';

import { clamp } from '../../shell/clamp';
import { colors } from '../theme';

export interface IconProps {
  size?: number;
  color?: string;
  /** The width of the lines on the 24 × 24 grid. */
  strokeWidth?: number;
}

const defaultColor = '#5A6370';

const Outline = ({ size, color, strokeWidth, children }: Required<IconProps> & { children: ReactNode }) => (
  <Svg width={size} height={size} viewBox="0 0 24 24">
    <G fill="none" stroke={color} strokeWidth={strokeWidth} strokeLinecap="round" strokeLinejoin="round">
      {children}
    </G>
  </Svg>
);

/** Returns an icon component that draws the lines of an SVG path. */
const createIcon =
  (path: string, defaults: IconProps = {}) =>
  ({
    size = defaults.size ?? 16,
    color = defaults.color ?? defaultColor,
    strokeWidth = defaults.strokeWidth ?? 2.5,
  }: IconProps) => (
    <Outline size={size} color={color} strokeWidth={strokeWidth}>
      <Path d={path} />
    </Outline>
  );

const loudspeakerPath = 'M11 5L6.5 9H3v6h3.5L11 19z';
const repeatPath = 'M17 2.5L21 6l-4 3.5M3 11V9a3 3 0 0 1 3-3h15M7 21.5L3 18l4-3.5M21 13v2a3 3 0 0 1-3 3H3';

export const ChevronLeftIcon = createIcon('M15.5 4.5L8 12l7.5 7.5');
export const CogIcon = createIcon(
  'M10.08 5.06L10.25 1.85L13.75 1.85L13.92 5.06L16.23 6.18L18.85 4.3L21.03 7.04L18.62 9.17L19.19 11.68L22.29 12.55L21.51 15.96L18.34 15.41L16.74 17.42L17.98 20.39L14.83 21.9L13.29 19.08L10.71 19.08L9.17 21.9L6.02 20.39L7.26 17.42L5.66 15.41L2.49 15.96L1.71 12.55L4.81 11.68L5.38 9.17L2.97 7.04L5.15 4.3L7.77 6.18ZM14.3 12a2.3 2.3 0 1 1-4.6 0 2.3 2.3 0 0 1 4.6 0z',
);
export const LinkIcon = createIcon(
  'M16.17 13.06L19 10.23A3.7 3.7 0 0 0 13.77 5L10.94 7.83M13.06 16.17L10.23 19A3.7 3.7 0 0 1 5 13.77L7.83 10.94M14.55 9.45L9.45 14.55',
);
export const MicrochipIcon = createIcon(
  'M11 4H6a3 3 0 0 0-3 3v11a3 3 0 0 0 3 3h11a3 3 0 0 0 3-3v-5M15.5 2.5h6v6M21.5 2.5L11 13',
);
export const UsbIcon = createIcon('M8 9V2.5h8V9M6 9h12v9.5a3 3 0 0 1-3 3H9a3 3 0 0 1-3-3zM10.7 5.5v.3M13.3 5.5v.3');
export const BluetoothIcon = createIcon('M6.5 7l11 10-5.5 4.5v-19L17.5 7l-11 10');
export const MusicIcon = createIcon(
  'M9 17.5V5.5l11.5-2.5v12.5M9 17.5a3 3 0 1 1-6 0 3 3 0 0 1 6 0zM20.5 15.5a3 3 0 1 1-6 0 3 3 0 0 1 6 0z',
);
export const PlugIcon = createIcon('M9 2.5v5M15 2.5v5M5.5 7.5h13v3.5a6.5 6.5 0 0 1-13 0zM12 17.5v4');
export const RepeatIcon = createIcon(repeatPath);
export const FileAudioIcon = createIcon(
  'M14 2.5H6.5a2.5 2.5 0 0 0-2.5 2.5v14a2.5 2.5 0 0 0 2.5 2.5h11A2.5 2.5 0 0 0 20 19V8.5zM14 2.5v6h6M8 13.5v3M16 13.5v3M12.6 15a.6.6 0 1 1-1.2 0 .6.6 0 0 1 1.2 0z',
);
export const RandomIcon = createIcon(
  'M18 2.5L21.5 6 18 9.5M6 14.5L2.5 18 6 21.5M2.5 6H5c6 0 8 12 14 12h2.5M2.5 18H5c6 0 8-12 14-12h2.5',
);
export const LongArrowRightIcon = createIcon('M2.5 12h19M15.5 6l6 6-6 6');
export const DiamondIcon = createIcon(
  'M13 2.9l6.5 3.7a2 2 0 0 1 1 1.7v7.4a2 2 0 0 1-1 1.7L13 21.1a2 2 0 0 1-2 0l-6.5-3.7a2 2 0 0 1-1-1.7V8.3a2 2 0 0 1 1-1.7L11 2.9a2 2 0 0 1 2 0z',
);
export const HandRockIcon = createIcon(
  'M3 8.5V6.5a3.5 3.5 0 0 1 3.5-3.5h11A3.5 3.5 0 0 1 21 6.5v2M21 15.5v2a3.5 3.5 0 0 1-3.5 3.5h-11A3.5 3.5 0 0 1 3 17.5v-2M10 9.5h4a2.5 2.5 0 0 1 0 5h-4a2.5 2.5 0 0 1 0-5z',
);
export const HeadphonesIcon = createIcon(
  'M3 18V12a9 9 0 0 1 18 0v6M3 14.5h2.5a2 2 0 0 1 2 2V19a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2zM21 14.5h-2.5a2 2 0 0 0-2 2V19a2 2 0 0 0 2 2h.5a2 2 0 0 0 2-2z',
);
export const CircleNotchIcon = createIcon('M20.28 8.48A9 9 0 1 1 15.52 3.72');
export const TrophyIcon = createIcon(
  'M7 3h10v6.5a5 5 0 0 1-10 0zM7 5H3v1.5A3.5 3.5 0 0 0 6.5 10M17 5h4v1.5a3.5 3.5 0 0 1-3.5 3.5M12 14.5V21M7.5 21h9',
);
export const StarIcon = createIcon(
  'M12 2.8L14.7 9.08L21.51 9.71L16.37 14.22L17.88 20.89L12 17.4L6.12 20.89L7.63 14.22L2.49 9.71L9.3 9.08Z',
);
export const VolumeOffIcon = createIcon(`${loudspeakerPath}M16 9.5l5 5M21 9.5l-5 5`);
export const VolumeUpIcon = createIcon(`${loudspeakerPath}M15 9a4.3 4.3 0 0 1 0 6M18 5.5a9.2 9.2 0 0 1 0 13`);
export const SlidersIcon = createIcon(
  'M5 3v7.5M5 15v6M2.5 15h5M12 3v4.5M12 12v9M9.5 7.5h5M19 3v9M19 16.5V21M16.5 16.5h5',
);
export const StepBackwardIcon = createIcon('M19 5v14L9 12zM5 5v14');
export const StepForwardIcon = createIcon('M5 5v14l10-7zM19 5v14');
export const PlayIcon = createIcon('M7 4v16l12.5-8z');
export const HomeIcon = createIcon('M3.5 10.5L12 3l8.5 7.5V19a2 2 0 0 1-2 2h-13a2 2 0 0 1-2-2zM9.5 21v-7h5v7');

const darkColor = '#1D2129';

export const SdIcon = createIcon('M5 3.5h9.5l4 4v13H5zM8 3.5V8h6M8.2 14.5h7M8.2 17.5h5', { strokeWidth: 1.7 });
export const SoundCardIcon = createIcon(
  'M5.5 6h13a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2h-13a2 2 0 0 1-2-2V8a2 2 0 0 1 2-2zM11.2 12a2.2 2.2 0 1 1-4.4 0 2.2 2.2 0 0 1 4.4 0zM14 10.5h3.5M14 13.5h3.5',
  { strokeWidth: 1.7 },
);
export const AuxIcon = createIcon(
  'M16.2 12a4.2 4.2 0 1 1-8.4 0 4.2 4.2 0 0 1 8.4 0zM12 3.5v3M12 20.5v-3M3.5 12h3M20.5 12h-3',
  { strokeWidth: 1.7 },
);
export const LoopOneIcon = createIcon(`${repeatPath}M10.6 10.6L12.3 9.4v5.2`, { strokeWidth: 1.8 });
export const PlayOneIcon = createIcon('M8.5 5.5v13M13 6.4L20 12l-7 5.6z', { strokeWidth: 1.8 });
export const ChevronRightIcon = createIcon('M9 5l7 7-7 7', { strokeWidth: 2, color: '#C9CDD4' });
export const RefreshIcon = createIcon('M20 11a8 8 0 0 0-16 1 8 8 0 0 0 13.8 5.4M20 5v6h-6', {
  strokeWidth: 1.8,
  size: 18,
  color: darkColor,
});
export const PlusIcon = createIcon('M12 5v14M5 12h14', { strokeWidth: 2, size: 20, color: darkColor });
export const MinusIcon = createIcon('M5 12h14', { strokeWidth: 2, size: 20, color: darkColor });

export const PauseIcon = ({ size = 16, color = '#FFFFFF' }: IconProps) => (
  <Svg width={size} height={size} viewBox="0 0 24 24">
    {[6.5, 13.5].map(x => (
      <Rect key={x} x={x} y={4.5} width={4} height={15} rx={1.6} fill={color} />
    ))}
  </Svg>
);

const defaultBars = [6, 9, 12, 9, 6];

export const SpectrumIcon = ({
  size = 16,
  color = defaultColor,
  bars = defaultBars,
}: IconProps & { bars?: readonly number[] }) => (
  // A view box that starts at 0 would cut off the fifth bar, which ends at 22.8.
  <Svg width={size} height={size} viewBox="1.5 0 22 22">
    {bars.map((height, n) => {
      const x = 2.2 + 4.5 * n;
      return <Rect key={x} x={x} y={18 - height} width={2.6} height={height} rx={1.1} fill={color} />;
    })}
  </Svg>
);

export const PowerSocketIcon = ({ size = 24, color = defaultColor }: IconProps) => (
  <Outline size={size} color={color} strokeWidth={2}>
    <Circle cx={12} cy={12} r={10} />
    <Circle cx={12} cy={12} r={5} />
  </Outline>
);
export const PowerPluggedIcon = ({ size = 24, color = defaultColor }: IconProps) => (
  <Outline size={size} color={color} strokeWidth={2}>
    <Circle cx={12} cy={12} r={10} />
    <Circle cx={12} cy={12} r={6} fill={color} stroke="none" />
  </Outline>
);

const signalBars = [4.6, 7.8, 11, 14.2];

/** Four signal bars. `level` is the number of highlighted bars, at least 1. */
export const SignalIcon = ({
  size = 16,
  level = 4,
  color = colors.accent,
  dimColor = '#E3E6EB',
}: IconProps & { level?: number; dimColor?: string }) => (
  <Svg width={size} height={size} viewBox="0 0 22 22">
    {signalBars.map((height, n) => (
      <Rect
        key={height}
        x={2.4 + 4.8 * n}
        y={18.2 - height}
        width={2.8}
        height={height}
        rx={1.1}
        fill={n < clamp(level, 1, 4) ? color : dimColor}
      />
    ))}
  </Svg>
);

/**
 * Parses a signal strength in dBm. A text must begin with the number, such as "-65 dBm"; otherwise the result is NaN.
 */
export const parseRssi = (rssi: number | string | null | undefined): number =>
  typeof rssi === 'number' ? rssi : Number.parseFloat(rssi ?? '');

/** The weakest signals that have two, three and four bars, in dBm. */
const barThresholds = [-84, -72, -60];

/** Returns the number of signal bars, 1 to 4, for a signal strength in dBm. */
export function rssiLevel(rssi: number | string | null | undefined): number {
  const dBm = parseRssi(rssi);
  return 1 + barThresholds.filter(threshold => dBm >= threshold).length;
}
