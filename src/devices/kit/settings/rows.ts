/** The kinds of rows on a settings page. The page's class creates a list of them, and `SettingsPage` draws it. */
import { t, type TextKey } from '../../../shell/i18n';
import type { IconName } from '../../../widgets/Icon';
import type { Choice } from '../../../widgets/entry/SegmentedControl';
import type { SliderProps } from '../../../widgets/slider/Slider';

interface LabeledRow {
  /** Unique on the page. Also used as the test id. */
  id: string;
  label: string;
}

interface IconButton {
  label: string;
  icon: IconName;
  onPress: () => void;
}

/** A row with a label and a value. With `onPress` the row can be tapped. */
export interface ValueRow extends LabeledRow {
  kind: 'value';
  /** A second line below the label, such as a firmware version. */
  detail?: string;
  value?: string;
  /** Replaces the arrow at the end of the row. */
  icon?: IconName;
  /** Shows the value in the accent color, for example if an upgrade is available. */
  isHighlighted?: boolean;
  /** A button at the end of the row. Also replaces the arrow. */
  iconButton?: IconButton;
  onPress?: () => void;
}

export interface ToggleRow extends LabeledRow {
  kind: 'switch';
  /** `undefined` until the device reports it. Until then, the switch is dimmed, and a tap turns it on. */
  on: boolean | undefined;
  onSwitch: (on: boolean) => void;
  /** Shown before the label, for a row that belongs to the row above it. */
  icon?: IconName;
  /** A button before the switch. */
  iconButton?: IconButton;
  /** Runs when the label is tapped. */
  onPress?: () => void;
}

interface RowWithChoices extends LabeledRow {
  choices: readonly Choice<string | number>[];
  selected: string | number | undefined;
  /** Also runs if the selected choice is tapped. */
  onChoice(value: string | number): void;
}

/** A row that shows a few choices side by side. */
export interface OptionsRow extends RowWithChoices {
  kind: 'options';
}

/** A row that shows `value`. A tap opens a dialog with the list of choices. */
export interface ListRow extends RowWithChoices {
  kind: 'list';
  value: string;
  /** Title of the dialog. The default is `label`. */
  title?: string;
  /** The dialog is closed by a tap on its title, but not by the back key. */
  ignoresBackKey?: boolean;
}

export interface SliderRow extends LabeledRow, Omit<SliderProps, 'label' | 'testID' | 'thumbOnly' | 'disabled'> {
  kind: 'slider';
  /** Text beside the slider. */
  text?: string;
  /** Returns the text to show while the user moves the slider. Without this function, `text` doesn't change. */
  formatValue?: (value: number) => string;
  /** Fixed width of the text, so that the sliders of several rows are aligned. */
  textWidth?: number;
}

export type SettingsRow =
  /** Starts a new card, with a title if there is a `label`. */
  | { kind: 'section'; id: string; label?: string }
  | (LabeledRow & { kind: 'warning' })
  /** A row whose right side is drawn by the page itself, with `customElements` of `SettingsPage`. */
  | (LabeledRow & { kind: 'custom' })
  | ValueRow
  | ToggleRow
  | OptionsRow
  | ListRow
  | SliderRow;

/** The rows of a page. `false` and `undefined` are skipped, so that a row can be written as `condition && row`. */
export type SettingsRows = readonly (SettingsRow | false | undefined)[];

/** Starts a new card with a title. */
export const createSection = (title: TextKey): SettingsRow => ({ kind: 'section', id: title, label: t(title) });
/** Starts a new card without a title. */
export const createGap = (id: string): SettingsRow => ({ kind: 'section', id });

/** A row that opens something when it is tapped. */
export const createLinkRow = (id: string, label: TextKey, onPress: () => void, value?: string): ValueRow => ({
  kind: 'value',
  id,
  label: t(label),
  value,
  onPress,
});

export const createToggleRow = (
  id: string,
  label: TextKey,
  on: boolean | undefined,
  onSwitch: (on: boolean) => void,
): ToggleRow => ({
  kind: 'switch',
  id,
  label: t(label),
  on,
  onSwitch,
});

export const createOptionsRow = <T extends string | number>(
  id: string,
  label: TextKey,
  choices: readonly Choice<T>[],
  selected: string | number | undefined,
  onChoice: (value: T) => void,
): OptionsRow => ({
  kind: 'options',
  id,
  label: t(label),
  choices: choices.map(choice => ({ ...choice, testID: `${id}-${choice.value}` })),
  selected,
  onChoice,
});
