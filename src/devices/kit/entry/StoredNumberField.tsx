/**
 * A number field that stores its number after each key, for values that other parts of the screen show while the user
 * types. While the text contains no number, the previous value is stored, and the field shows it again when it loses
 * the focus.
 */
import { useState } from 'react';

import { NumberField, type NumberFieldProps } from '../../../widgets/entry/NumberField';
import { type DecimalTextOptions, decimalTextFilter, formatNumberForCommand } from './numberText';

interface Draft<Value> {
  text: string;
  /** The number that was stored for `text`. */
  storedValue: Value | number;
  /** The value before the user started to type. */
  previousValue: Value;
}

/** `value` is an empty text if the number isn't known. */
type Props<Value extends number | ''> = Omit<NumberFieldProps, 'value' | 'onChangeText'> & {
  value: Value;
  /** The numbers that the field accepts. */
  format: DecimalTextOptions;
  onEdit: (value: NoInfer<Value> | number) => void;
};

export function StoredNumberField<Value extends number | ''>(props: Props<Value>) {
  const { value, format, onEdit, ...fieldProps } = props;
  const [draft, setDraft] = useState<Draft<Value>>();
  // The value can also change in another way, for example with a slider. The typed text is then outdated.
  const currentDraft = draft?.storedValue === value ? draft : undefined;
  return (
    <NumberField
      {...fieldProps}
      value={currentDraft?.text ?? String(value)}
      onChangeText={typed => {
        const text = decimalTextFilter(typed, format);
        const numberText = formatNumberForCommand(text);
        const previousValue = currentDraft ? currentDraft.previousValue : value;
        const storedValue = numberText === undefined ? previousValue : Number(numberText);
        setDraft({ text, storedValue, previousValue });
        onEdit(storedValue);
      }}
      onBlur={() => setDraft(undefined)}
    />
  );
}
