/** The return key's way through a form: from field to field, and from the last one it submits. */
import { useState } from 'react';

import type { TextInput, TextInputProps } from '../../widgets/Text';

/** Gives the properties of the field at a place; the places count from 0, and `last` is the highest. */
export function useFieldOrder(last: number, submit: () => void) {
  const [fields] = useState<(TextInput | null)[]>(() => []);
  return (place: number): TextInputProps & { ref: (field: TextInput | null) => void } => ({
    ref: field => void (fields[place] = field),
    returnKeyType: place === last ? 'done' : 'next',
    submitBehavior: place === last ? 'blurAndSubmit' : 'submit',
    onSubmitEditing: () => (place === last ? submit() : fields[place + 1]?.focus()),
  });
}
