/** The field in which an `Entry` is typed. */
import { observer } from 'mobx-react-lite';

import { NumberField, type NumberFieldProps } from '../../../widgets/entry/NumberField';
import type { Editing, Entry } from './Entry';

export const EntryField = observer(
  ({ entry, editing, ...field }: { entry: Entry; editing: Editing } & NumberFieldProps) => (
    <NumberField
      {...field}
      {...(entry.rule?.numeric && { keyboardType: 'numeric' })}
      value={entry.text}
      readOnly={!entry.rule}
      onFocus={() => editing.focus(entry)}
      onChangeText={text => editing.type(entry, text)}
      onBlur={() => editing.blur(entry)}
    />
  ),
);
