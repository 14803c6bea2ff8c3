/** A number field whose text goes out when the phone's keyboard goes. */
import { observer } from 'mobx-react-lite';
import { useLayoutEffect } from 'react';

import { NumberField, type NumberFieldProps } from '../../../widgets/entry/NumberField';
import type { PendingEdit } from './PendingEdit';

type Props<Key extends string> = Omit<NumberFieldProps, 'value'> & {
  edit: PendingEdit<Key>;
  field: Key;
  /** As the device has told it; nothing until then. */
  reported: string | undefined;
};

export const PendingField = observer(<Key extends string>({ edit, field, reported, ...rest }: Props<Key>) => {
  // Before the field leaves the page, for that takes the keyboard away.
  useLayoutEffect(() => () => edit.onFieldUnmount(field), [edit, field]);
  return (
    <NumberField
      {...rest}
      value={edit.textFor(field, reported)}
      // A browser lets a field that can only be read take the focus too.
      onFocus={() => rest.readOnly || edit.focus(field, reported)}
      onChangeText={text => edit.type(field, text)}
    />
  );
});
