/** The ten presets that a supply stores. */
import { at, isBig, wholeNumbers } from './registers.mts';

/** The registers that a group holds, in its order. */
const places = (
  [
    'V-SET',
    'I-SET',
    'S-LVP',
    'S-OVP',
    'S-OCP',
    'S-OPP',
    'S-OHP_H',
    'S-OHP_M',
    'S-OAH',
    'S-OWH',
    'S-OTP',
    'S-INI',
    'S-ETP',
  ] as const
).map(name => at[name]);

/** Volts and amperes of M1 to M9; M0 is what the supply starts with. */
const presets = [
  [3.3, 1],
  [5, 2],
  [9, 1.5],
  [12, 3],
  [13.8, 2.5],
  [15, 2],
  [19, 3.4],
  [24, 4],
  [28, 0.5],
] as const;

export function dataGroups(state: number[]) {
  const first = places.map(place => state[place]!);
  const groups = [
    first,
    ...presets.map(([volts, amperes]) => [
      Math.round(volts * 100),
      Math.round(amperes * (isBig(state) ? 100 : 1000)),
      ...first.slice(2),
    ]),
  ];
  const read = (number: unknown) => (typeof number === 'number' ? groups[number] : undefined);

  return {
    read,
    /** False for what is no record. A short one leaves the rest as it is. */
    write(number: unknown, values: unknown) {
      const group = read(number);
      if (!group || !wholeNumbers(values) || !values.length || values.length > places.length) return false;
      Object.assign(group, values);
      return true;
    },
    recall(number: number) {
      const group = read(number);
      if (!group) return;
      for (const [i, place] of places.entries()) state[place] = group[i]!;
      state[at.group] = number;
    },
    /** Changes this register in every group. */
    convert(place: (typeof places)[number], by: (value: number) => number) {
      const i = places.indexOf(place);
      for (const group of groups) group[i] = by(group[i]!);
    },
  };
}
