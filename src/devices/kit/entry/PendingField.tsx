/** A number field that sends its text when the keyboard closes. */
import { observer } from 'mobx-react-lite';
import { useLayoutEffect } from 'react';

import { NumberField, type NumberFieldProps } from '../../../widgets/entry/NumberField';
import type { PendingEdit } from './PendingEdit';

type Props<Key extends string> = Omit<NumberFieldProps, 'value'> & {
  edit: PendingEdit<Key>;
  field: Key;
  /** The value from the device. `undefined` until the device reports it. */
  reported: string | undefined;
};

export const PendingField = observer(<Key extends string>({ edit, field, reported, ...rest }: Props<Key>) => {
  // The cleanup of a layout effect runs before the field is removed. Removing the field closes the keyboard, which
  // would send the text.
  useLayoutEffect(() => () => edit.onFieldUnmount(field), [edit, field]);
  const startEditing = () => {
    // In a browser, read-only fields can get the focus too.
    if (!rest.readOnly) edit.startEditing(field, reported);
  };
  return (
    <NumberField
      {...rest}
      value={edit.getFieldText(field, reported)}
      onFocus={startEditing}
      onChangeText={text => edit.changeText(field, text)}
    />
  );
});
