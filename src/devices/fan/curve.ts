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
  const upperIndex = pts.findIndex(point => point.temp > temp);
  if (upperIndex === 0) return 0;
  const lower = pts[upperIndex - 1];
  const upper = pts[upperIndex];
  const isAboveLastPoint = !lower || !upper;
  if (isAboveLastPoint) return pts.at(-1)?.duty ?? 0;
  const fraction = (temp - lower.temp) / (upper.temp - lower.temp);
  return lower.duty + fraction * (upper.duty - lower.duty);
}
