/** Draws an icon from its SVG path. Browsers need no library for this. */

export interface VectorIconProps {
  path: string;
  size: number;
  color: string;
}

export const VectorIcon = ({ path, size, color }: VectorIconProps) => (
  <svg viewBox="0 0 24 24" width={size} height={size} aria-hidden style={{ display: 'block', flexShrink: 0 }}>
    <path d={path} fill={color} />
  </svg>
);
