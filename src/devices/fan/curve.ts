/** The fans' curve: which duty belongs to which temperature. */
export interface CurvePoint {
  /** °C */
  temp: number;
  /** % */
  duty: number;
}

export const pointColors = ['#3b82f6', '#008B80', '#ED9435', '#e03b30'];

/** The points rise in temperature. Below the first one the fans stand still. */
export function calcAutoDuty(pts: readonly CurvePoint[], temp: number): number {
  const next = pts.findIndex(point => point.temp > temp);
  if (next === 0) return 0;
  const [lower, upper] = [pts[next - 1], pts[next]];
  if (!lower || !upper) return pts.at(-1)?.duty ?? 0;
  return lower.duty + ((temp - lower.temp) / (upper.temp - lower.temp)) * (upper.duty - lower.duty);
}

/** The number that a typed text begins with; 0 where there is none. */
export const leadingNumber = (text: string): number => {
  const number = parseFloat(text);
  return (Number.isFinite(number) && number) || 0;
};
