/** An input for a number that the user types with the phone's keyboard. */
import { observer } from 'mobx-react-lite';

import { ValueBox } from '../../../widgets/entry/NumberField';
import { PendingField } from '../../kit/entry/PendingField';
import type { Fields } from '../controls/Fields';
import { inputSize } from './ValueRow';

export const KeyboardInput = observer(<Key extends string>({ fields, name }: { fields: Fields<Key>; name: Key }) => {
  const { title, unit, value, isWhole, decimals } = fields.getFieldConfig(name);
  const inputProps = { label: title, unit, testID: name, style: inputSize };
  const takesOnlyDigits = isWhole && decimals === 0;
  // Leave out the property otherwise, because `undefined` would replace the field's own keyboard.
  const keyboardProps = takesOnlyDigits ? ({ keyboardType: 'number-pad' } as const) : {};
  return value === undefined ? (
    <ValueBox {...inputProps} value={undefined} disabled />
  ) : (
    <PendingField
      {...inputProps}
      {...keyboardProps}
      edit={fields.pendingEdit}
      field={name}
      reported={fields.getReportedText(name)}
    />
  );
});
