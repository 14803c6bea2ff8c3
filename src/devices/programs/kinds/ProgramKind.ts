/** Describes one kind of program, such as scans or timers. All kinds share the same list and editor. */
import type { RouteName } from '../../../navigation/routes';
import type { TextKey } from '../../../shell/i18n';
import type { ProgramUnits } from '../ProgramUnits';
import type { NumberRule } from '../numbers/rules';
import type { Message } from '../ProgramLink';
import type { NumberSlot, Program, RowFormat, TimeSlot } from './program';

export interface ProgramKind extends RowFormat {
  methods: { read: string; write: string; remove: string };
  editorRoute: RouteName;

  list: {
    /** Sent right after each delete command. */
    queryAfterDelete: Message;
    /** Without it, the user can't start these programs. */
    executeOptions?: ExecuteOptions;
    /** Changing the sort order shows a toast. */
    showsSortToast?: true;
    /** Sent when the list closes, after a query of the device's status. The screen below shows both replies. */
    queryOnClose?: Message;
    /**
     * The list has a button that opens the action table. To show the number of actions, it queries the entry counts when it
     * opens. It reloads both after each successful write, including those of other phones.
     */
    hasActionTable?: true;
    /** The header of the device's list contains the unit of the values. */
    headerHasUnit?: true;
    /** Ignores a list that has an invalid row. By default, only the invalid rows are ignored. */
    requiresValidRows?: true;
    /** Shows a toast if the device doesn't reply in time. */
    showsTimeout?: true;
  };
  formatCard(program: Program, units: ProgramUnits): CardText;

  /** The numbers that the user can type. A number is saved even if the form hides its field. */
  getNumberFields(program: Program, units: ProgramUnits): Partial<Record<NumberSlot, NumberFieldSpec>>;
  /** The lines of the editor, grouped into cards. */
  getFormCards(program: Program): readonly (readonly FormLine[])[];
}

export interface ExecuteOptions {
  createStartMessage(id: number): Message;
  /** Returns to the home screen, which shows the running program. */
  closesList?: true;
  /** Queries which program is running. */
  queriesStatus?: true;
  requiresPowerOn?: true;
}

export type LabelledText = readonly [label: string, value: string];

export interface CardText {
  title: string;
  /** The program's switch is at the end of the first line. */
  lines: readonly (readonly LabelledText[])[];
  switchLabel?: TextKey;
  /** The last line, next to the "Execute" button. Cards without this button don't show it. */
  footer?: LabelledText | string;
}

export interface NumberFieldSpec {
  label: string;
  /** Shown in red after the label. */
  hint?: string;
  /** Shown after the number. */
  unit?: string;
  /** `undefined` until the decimals of the value are known. */
  rule: NumberRule | undefined;
}

export type FormLine =
  /** "range" selects the actions of a sequence. "segments" edits the segments of a curve. */
  | { type: 'name' | 'week' | 'range' | 'segments' }
  | { type: 'time'; slot: TimeSlot; label: TextKey; withSeconds?: true }
  /** Two cells next to each other. */
  | { type: 'pair'; cells: readonly [FormCell, FormCell] }
  /** Stores 0 for the first choice and 1 for the second. Then rounds the numbers in `roundedSlots` to their new decimals. */
  | { type: 'choice'; slot: NumberSlot; choices: readonly [TextKey, TextKey]; roundedSlots: readonly NumberSlot[] }
  /** Two tiles, "off" (0) and "on" (1). With `durationSlot`, a field for the duration in seconds is above them. */
  | { type: 'tiles'; slot: NumberSlot; durationSlot?: NumberSlot }
  | FormCell;

export type FormCell = { type: 'number'; slot: NumberSlot } | { type: 'switch'; slot: NumberSlot; label: TextKey };
