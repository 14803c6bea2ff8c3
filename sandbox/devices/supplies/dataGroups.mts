/** The ten presets that a supply stores. */
import { positions, isBig, areWhole } from './registers.mts';

/** The registers that a group holds, in its order. */
const groupPositions = (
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
).map(name => positions[name]);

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

export function createDataGroups(state: number[]) {
  const firstGroup = groupPositions.map(position => state[position]!);
  const groups = [
    firstGroup,
    ...presets.map(([volts, amperes]) => [
      Math.round(volts * 100),
      Math.round(amperes * (isBig(state) ? 100 : 1000)),
      ...firstGroup.slice(2),
    ]),
  ];
  const readGroup = (number: unknown) => (typeof number === 'number' ? groups[number] : undefined);

  return {
    readGroup,
    /** False for what is no record. A short one leaves the rest as it is. */
    writeGroup(number: unknown, values: unknown) {
      const group = readGroup(number);
      if (!group || !areWhole(values) || !values.length || values.length > groupPositions.length) return false;
      Object.assign(group, values);
      return true;
    },
    recallGroup(number: number) {
      const group = readGroup(number);
      if (!group) return;
      for (const [i, position] of groupPositions.entries()) state[position] = group[i]!;
      state[positions.group] = number;
    },
    /** Changes this register in every group. */
    convertAll(position: (typeof groupPositions)[number], convertValue: (value: number) => number) {
      const i = groupPositions.indexOf(position);
      for (const group of groups) group[i] = convertValue(group[i]!);
    },
  };
}
