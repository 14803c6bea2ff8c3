/** A settings page is a list of these rows: its class says which and in what order, `SettingsPage` draws them. */
import { t, type TextKey } from '../../../shell/i18n';
import type { IconName } from '../../../widgets/Icon';
import type { Choice } from '../../../widgets/entry/SegmentedControl';
import type { SliderProps } from '../../../widgets/slider/Slider';

interface Labelled {
  /** Tells the row from the others of its page; also its test id. */
  id: string;
  label: string;
}

interface IconButton {
  label: string;
  icon: IconName;
  onPress: () => void;
}

/** A label, what it stands at, and where a tap leads. */
export interface ValueRow extends Labelled {
  kind: 'value';
  /** Belongs to the label: a firmware's version. */
  detail?: string;
  value?: string;
  /** In place of the arrow. */
  icon?: IconName;
  /** Something is offered: the value is in the accent's colour. */
  isHighlighted?: boolean;
  /** In place of the arrow too, but a button by itself. */
  iconButton?: IconButton;
  onPress?: () => void;
}

export interface ToggleRow extends Labelled {
  kind: 'switch';
  /** As it was told. Nothing until then: the switch is pale, and a tap on it still means "on". */
  on: boolean | undefined;
  onSwitch: (on: boolean) => void;
  /** Before the label of a row that belongs to the one above. */
  icon?: IconName;
  /** A button before the switch. */
  iconButton?: IconButton;
  /** A tap beside the controls. */
  onPress?: () => void;
}

interface RowWithChoices extends Labelled {
  choices: readonly Choice<string | number>[];
  selected: string | number | undefined;
  /** Also for the one that is marked. */
  onChoice(value: string | number): void;
}

/** A few options side by side. */
export interface OptionsRow extends RowWithChoices {
  kind: 'options';
}

/** Many options: the row shows `value`, and a tap opens them as a list. */
export interface ListRow extends RowWithChoices {
  kind: 'list';
  value: string;
  /** Of the list, where it is not the label. */
  title?: string;
  /** A tap on the list's title closes it, and the back key does not. */
  ignoresBackKey?: boolean;
}

export interface SliderRow extends Labelled, Omit<SliderProps, 'label' | 'testID' | 'thumbOnly' | 'disabled'> {
  kind: 'slider';
  /** Beside the slider. */
  text?: string;
  /** The same for a value under the finger. */
  formatValue?: (value: number) => string;
  /** Kept free for that text, so that sliders below each other stand in line. */
  textWidth?: number;
}

export type SettingsRow =
  /** Begins a card; one without a title only sets its rows apart. */
  | { kind: 'section'; id: string; label?: string }
  | (Labelled & { kind: 'warning' })
  /** Its right side is an element that the page's view hands in under the row's id. */
  | (Labelled & { kind: 'own' })
  | ValueRow
  | ToggleRow
  | OptionsRow
  | ListRow
  | SliderRow;

/** A row whose condition fails stands in the list as what the condition gave. */
export type SettingsRows = readonly (SettingsRow | false | undefined)[];

export const section = (title: TextKey): SettingsRow => ({ kind: 'section', id: title, label: t(title) });
export const gap = (id: string): SettingsRow => ({ kind: 'section', id });

export const linkRow = (id: string, label: TextKey, onPress: () => void, value?: string): ValueRow => ({
  kind: 'value',
  id,
  label: t(label),
  value,
  onPress,
});

export const toggleRow = (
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

export const optionsRow = <T extends string | number>(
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
