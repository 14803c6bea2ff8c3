/** One icon of the set, drawn from its path. Browsers draw vectors themselves and need no library for it. */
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
