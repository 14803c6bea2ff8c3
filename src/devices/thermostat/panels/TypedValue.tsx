/** The box of a number that is typed. */
import { observer } from 'mobx-react-lite';

import { ValueBox } from '../../../widgets/entry/NumberField';
import { PendingField } from '../../kit/entry/PendingField';
import type { Fields } from '../controls/Fields';
import { boxSize } from './ValueRow';

export const TypedValue = observer(<Key extends string>({ fields, name }: { fields: Fields<Key>; name: Key }) => {
  const { title, unit, value, isWhole, decimals } = fields.rowOf(name);
  const box = { label: title, unit, testID: name, style: boxSize };
  return value === undefined ? (
    <ValueBox {...box} value={undefined} disabled />
  ) : (
    <PendingField
      {...box}
      {...(isWhole && decimals === 0 && { keyboardType: 'number-pad' })}
      edit={fields.edit}
      field={name}
      reported={fields.reported(name)}
    />
  );
});
