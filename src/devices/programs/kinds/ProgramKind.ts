/** All that one kind of program says about itself. The list and the editor know no more of it. */
import type { RouteName } from '../../../navigation/routes';
import type { TextKey } from '../../../shell/i18n';
import type { ProgramUnits } from '../ProgramUnits';
import type { Rule } from '../numbers/rules';
import type { Message } from '../ProgramLink';
import type { NumberSlot, Program, RowFormat, TimeSlot } from './program';

export interface ProgramKind extends RowFormat {
  methods: { read: string; write: string; remove: string };
  editorRoute: RouteName;

  list: {
    queryAfterDelete: Message;
    execute?: ExecuteOptions;
    showsSortToast?: true;
    /** Goes out behind "find". */
    queryOnClose?: Message;
    /** It has a button to the action table. It asks for the counts at opening, and for them and itself after any stored write. */
    hasActionTable?: true;
    /** The header of the list reply says the unit. */
    headerHasUnit?: true;
    /** One row that is no program drops the whole reply. */
    requiresValidRows?: true;
    /** It tells the user when the device stays silent. */
    showsTimeout?: true;
  };
  card(program: Program, units: ProgramUnits): CardText;

  /** The typed numbers; one that the form leaves out is written all the same. */
  numberFields(program: Program, units: ProgramUnits): Partial<Record<NumberSlot, NumberFieldSpec>>;
  /** Cards of lines, from top to bottom. */
  form(program: Program): readonly (readonly FormLine[])[];
}

export interface ExecuteOptions {
  start(id: number): Message;
  /** Back to the home, which shows what runs. */
  closesList?: true;
  queriesStatus?: true;
  requiresPowerOn?: true;
}

export type LabelledText = readonly [label: string, value: string];

export interface CardText {
  title: string;
  /** The switch stands at the end of the first. */
  lines: readonly (readonly LabelledText[])[];
  switchLabel?: TextKey;
  /** Beside "Execute": the last line, which may be a sentence or empty. */
  footer?: LabelledText | string;
}

export interface NumberFieldSpec {
  label: string;
  /** Behind the label, in red. */
  hint?: string;
  /** Behind the number. */
  unit?: string;
  rule: Rule | undefined;
}

export type FormLine =
  | { type: 'name' | 'week' | 'range' | 'segments' }
  | { type: 'time'; slot: TimeSlot; label: TextKey; withSeconds?: true }
  /** Two in one line. */
  | { type: 'pair'; cells: readonly [FormCell, FormCell] }
  /** The first stores 0, the second 1. A choice rounds the named fields to the decimals that they then have. */
  | { type: 'choice'; slot: NumberSlot; choices: readonly [TextKey, TextKey]; roundedSlots: readonly NumberSlot[] }
  /** Off and on, below the time that they are held for where they have one. */
  | { type: 'tiles'; slot: NumberSlot; durationSlot?: NumberSlot }
  | FormCell;

export type FormCell = { type: 'number'; slot: NumberSlot } | { type: 'switch'; slot: NumberSlot; label: TextKey };
