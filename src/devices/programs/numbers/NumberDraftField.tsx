/** The input field for a `NumberDraft`. */
import { observer } from 'mobx-react-lite';

import { NumberField, type NumberFieldProps } from '../../../widgets/entry/NumberField';
import type { NumberFieldEditing, NumberDraft } from './NumberDraft';

export const NumberDraftField = observer(
  ({ draft, editing, ...field }: { draft: NumberDraft; editing: NumberFieldEditing } & NumberFieldProps) => (
    <NumberField
      {...field}
      {...(draft.rule?.usesNumericKeyboard && { keyboardType: 'numeric' })}
      value={draft.text}
      readOnly={!draft.rule}
      onFocus={() => editing.focus(draft)}
      onChangeText={text => editing.typeText(draft, text)}
      onBlur={() => editing.blur(draft)}
    />
  ),
);
