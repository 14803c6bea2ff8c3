/** The return key's way through a form: from field to field, and from the last one it submits. */
import { useState } from 'react';

import type { TextInput, TextInputProps } from '../../widgets/Text';

/** Gives the properties of the field at a place; the places count from 0, and `last` is the highest. */
export function useFieldOrder(lastIndex: number, onSubmit: () => void) {
  const [fields] = useState<(TextInput | null)[]>(() => []);
  return (index: number): TextInputProps & { ref: (field: TextInput | null) => void } => ({
    ref: field => void (fields[index] = field),
    returnKeyType: index === lastIndex ? 'done' : 'next',
    submitBehavior: index === lastIndex ? 'blurAndSubmit' : 'submit',
    onSubmitEditing: () => (index === lastIndex ? onSubmit() : fields[index + 1]?.focus()),
  });
}
