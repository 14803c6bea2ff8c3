/** A field whose every edit is stored as a number, and that shows that number. */
import { useState } from 'react';

import { NumberField, type NumberFieldProps } from '../../widgets/entry/NumberField';

/** On the way to a number: shown as one, "4." would lose its point and "-" its sign before the next key. */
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
