/** Describes one kind of program, such as scans or timers. All kinds share the same list and editor. */
import type { RouteName } from '../../../navigation/routes';
import type { TextKey } from '../../../shell/i18n';
import type { ProgramUnits } from '../ProgramUnits';
import type { NumberRule } from '../numbers/rules';
import type { Message } from '../ProgramLink';
import type { NumberFieldName, Program, RowFormat, TimeFieldName } from './program';

export interface ProgramKind extends RowFormat {
  methods: { read: string; write: string; remove: string };
  editorRoute: RouteName;

  list: {
    /** Sent right after each delete command. */
    queryAfterDelete: Message;
    /** For the button that starts a program at once. Without these options, the cards have no such button. */
    executeOptions?: ExecuteOptions;
    /** Changing the sort order shows a toast. */
    showsSortToast?: true;
    /** Sent when the list closes, after a query of the device's status. The previous screen shows both replies. */
    queryOnClose?: Message;
    /**
     * The list has a button that opens the action table and shows the number of actions. So the list also queries the
     * entry counts, when it opens and after each successful write, including those of other phones.
     */
    hasActionTable?: true;
    /** The header of the device's list contains the unit of the values. */
    headerHasUnit?: true;
    /** One invalid row makes the screen ignore the whole list. By default, only the invalid rows are ignored. */
    requiresValidRows?: true;
    /** Shows a toast if the device doesn't reply in time. */
    showsTimeout?: true;
  };
  formatCard(program: Program, units: ProgramUnits): CardText;

  /** The numbers that the user can type. A number is saved even if the form hides its field. */
  getNumberFields(program: Program, units: ProgramUnits): Partial<Record<NumberFieldName, NumberFieldSpec>>;
  /** The lines of the editor, grouped into cards. */
  getFormCards(program: Program): readonly (readonly FormLine[])[];
}

export interface ExecuteOptions {
  createStartMessage(id: number): Message;
  /** Closes the list after the start, because the home screen shows the running program. */
  closesList?: true;
  /** Queries after the start which program is running. */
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
  /** How the number is formatted and checked. `undefined` until its decimals are known. */
  rule: NumberRule | undefined;
}

export type FormLine =
  /** "range" selects the actions of a sequence. "segments" edits the segments of a curve. */
  | { type: 'name' | 'week' | 'range' | 'segments' }
  | { type: 'time'; fieldName: TimeFieldName; label: TextKey; withSeconds?: true }
  /** Two cells next to each other. */
  | { type: 'pair'; cells: readonly [FormCell, FormCell] }
  /**
   * Stores 0 for the first choice and 1 for the second. The numbers in `roundedFields` are then rounded, because their
   * decimals depend on the choice.
   */
  | {
      type: 'choice';
      fieldName: NumberFieldName;
      choices: readonly [TextKey, TextKey];
      roundedFields: readonly NumberFieldName[];
    }
  /** Two tiles, "off" (0) and "on" (1). With `durationField`, a field for the duration in seconds is above them. */
  | { type: 'tiles'; fieldName: NumberFieldName; durationField?: NumberFieldName }
  | FormCell;

export type FormCell =
  | { type: 'number'; fieldName: NumberFieldName }
  | { type: 'switch'; fieldName: NumberFieldName; label: TextKey };
