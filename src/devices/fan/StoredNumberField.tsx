/** An input field that stores a number after each key, and shows the stored number. */
import { useState } from 'react';

import { NumberField, type NumberFieldProps } from '../../widgets/entry/NumberField';

/**
 * Matches texts that the field must show as typed, such as "4." or "-". Shown as a number, "4." would lose its decimal
 * point before the user types the next digit.
 */
const unfinishedNumber = /^(-0?|-?\d*\.\d*)$/;

type Props = Omit<NumberFieldProps, 'value' | 'onChangeText'> & { value: number; onEdit: (text: string) => void };

export function StoredNumberField({ value, onEdit, ...fieldProps }: Props) {
  const [draft, setDraft] = useState<string>();
  return (
    <NumberField
      {...fieldProps}
      value={draft ?? String(value)}
      onChangeText={text => {
        setDraft(unfinishedNumber.test(text) ? text : undefined);
        onEdit(text);
      }}
      onBlur={() => setDraft(undefined)}
    />
  );
}
