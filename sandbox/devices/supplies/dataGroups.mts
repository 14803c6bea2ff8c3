/**
 * The ten data groups of a power supply. Each group contains stored values for some registers. The user can apply all
 * values of a group at once.
 */
import { positions, isBigModel, areIntegers } from './registers.mts';

/** The positions of the registers in a data group, in the order of its values. */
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

/** The voltage and the current of the groups M1 to M9. M0 contains the supply's initial values. */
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

/** `state` is the status array of the power supply. */
export function createDataGroups(state: number[]) {
  const firstGroup = groupPositions.map(position => state[position]!);
  const groups = [
    firstGroup,
    ...presets.map(([volts, amperes]) => [
      Math.round(volts * 100),
      Math.round(amperes * (isBigModel(state) ? 100 : 1000)),
      ...firstGroup.slice(2),
    ]),
  ];
  const readGroup = (number: unknown) => (typeof number === 'number' ? groups[number] : undefined);

  return {
    readGroup,
    /**
     * Stores new values in a group. If there are fewer values than the group has, only the first values of the group
     * change. Returns false if the values are invalid.
     */
    writeGroup(number: unknown, values: unknown) {
      const group = readGroup(number);
      if (!group || !areIntegers(values)) return false;
      if (values.length === 0 || values.length > groupPositions.length) return false;
      Object.assign(group, values);
      return true;
    },
    /** Copies the values of the group to the supply's registers. */
    recallGroup(number: number) {
      const group = readGroup(number);
      if (!group) return;
      for (const [i, position] of groupPositions.entries()) state[position] = group[i]!;
      state[positions.group] = number;
    },
    /** Converts the value of one register in all groups, for example after a change of the temperature unit. */
    convertInAllGroups(position: (typeof groupPositions)[number], convertValue: (value: number) => number) {
      const i = groupPositions.indexOf(position);
      for (const group of groups) group[i] = convertValue(group[i]!);
    },
  };
}
