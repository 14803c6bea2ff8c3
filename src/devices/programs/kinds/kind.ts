/** All that one kind of program says about itself. The list and the editor know no more of it. */
import type { RouteName } from '../../../navigation/routes';
import type { TextKey } from '../../../shell/i18n';
import type { Measures } from '../Measures';
import type { Rule } from '../numbers/rules';
import type { Message } from '../ProgramLine';
import type { NumberSlot, Program, RowForm, TimeSlot } from './program';

export interface Kind extends RowForm {
  methods: { read: string; write: string; remove: string };
  editor: RouteName;

  list: {
    afterDelete: Message;
    execute?: Execute;
    sortToast?: true;
    /** Goes out behind "find". */
    onClosing?: Message;
    /** It has a button to the action table. It asks for the counts at opening, and for them and itself after any stored write. */
    withActions?: true;
    /** The header of the list reply says the unit. */
    followsUnit?: true;
    /** One row that is no program drops the whole reply. */
    allOrNothing?: true;
    /** It tells the user when the device stays silent. */
    timesOut?: true;
  };
  card(program: Program, measures: Measures): CardText;

  /** The typed numbers; one that the form leaves out is written all the same. */
  fields(program: Program, measures: Measures): Partial<Record<NumberSlot, Field>>;
  /** Cards of lines, from top to bottom. */
  form(program: Program): readonly (readonly FormLine[])[];
}

export interface Execute {
  start(id: number): Message;
  /** Back to the home, which shows what runs. */
  leaves?: true;
  asksStatus?: true;
  notWhileOff?: true;
}

export type Phrase = readonly [label: string, value: string];

export interface CardText {
  title: string;
  /** The switch stands at the end of the first. */
  lines: readonly (readonly Phrase[])[];
  switchLabel?: TextKey;
  /** Beside "Execute": the last line, which may be a sentence or empty. */
  foot?: Phrase | string;
}

export interface Field {
  label: string;
  /** Behind the label, in red. */
  hint?: string;
  /** Behind the number. */
  unit?: string;
  rule: Rule | undefined;
}

export type FormLine =
  | { is: 'name' | 'week' | 'range' | 'segments' }
  | { is: 'time'; slot: TimeSlot; label: TextKey; withSeconds?: true }
  /** Two in one line. */
  | { is: 'pair'; cells: readonly [FormCell, FormCell] }
  /** The first stores 0, the second 1. A choice rounds the named fields to the decimals that they then have. */
  | { is: 'choice'; slot: NumberSlot; choices: readonly [TextKey, TextKey]; rounds: readonly NumberSlot[] }
  /** Off and on, below the time that they are held for where they have one. */
  | { is: 'tiles'; slot: NumberSlot; heldFor?: NumberSlot }
  | FormCell;

export type FormCell = { is: 'number'; slot: NumberSlot } | { is: 'switch'; slot: NumberSlot; label: TextKey };
