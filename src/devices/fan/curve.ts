/** The fans' curve, which determines the duty cycle for each temperature. */
export interface CurvePoint {
  /** The temperature at which the fans have this duty cycle, in °C. */
  temp: number;
  /** The duty cycle in %. */
  duty: number;
}

export const pointColors = ['#3b82f6', '#008B80', '#ED9435', '#e03b30'];

/** Interpolates between the points, which are sorted by temperature. Returns 0 below the first one. */
export function calcAutoDuty(pts: readonly CurvePoint[], temp: number): number {
  const next = pts.findIndex(point => point.temp > temp);
  if (next === 0) return 0;
  const [lower, upper] = [pts[next - 1], pts[next]];
  if (!lower || !upper) return pts.at(-1)?.duty ?? 0;
  return lower.duty + ((temp - lower.temp) / (upper.temp - lower.temp)) * (upper.duty - lower.duty);
}
