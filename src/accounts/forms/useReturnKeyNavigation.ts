/** Makes the keyboard's return key focus the next field of a form, and submit the form from the last field. */
import { useState } from 'react';

import type { TextInput, TextInputProps } from '../../widgets/Text';

/** Returns a function that creates the props for the field with the given index. Indexes run from 0 to `lastIndex`. */
export function useReturnKeyNavigation(lastIndex: number, onSubmit: () => void) {
  const [fields] = useState<(TextInput | null)[]>(() => []);
  return (index: number): TextInputProps & { ref: (field: TextInput | null) => void } => {
    const isLast = index === lastIndex;
    return {
      ref: field => {
        fields[index] = field;
      },
      returnKeyType: isLast ? 'done' : 'next',
      submitBehavior: isLast ? 'blurAndSubmit' : 'submit',
      onSubmitEditing: () => {
        if (isLast) onSubmit();
        else fields[index + 1]?.focus();
      },
    };
  };
}
