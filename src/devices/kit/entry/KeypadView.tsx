/** Draws a screen's keypad while a row has it open. */
import { observer } from 'mobx-react-lite';

import { WenDuKeyboard } from '../../../widgets/keypad/WenDuKeyboard';
import type { Keypad } from './Keypad';

export const KeypadView = observer(({ keypad }: { keypad: Keypad }) => {
  if (!keypad.state.row) return null;
  const {
    value,
    unit,
    units,
    range: _range,
    accepts: _accepts,
    whenEmpty: _whenEmpty,
    send: _send,
    ...rest
  } = keypad.state.row;
  return (
    <WenDuKeyboard
      {...rest}
      visible
      initialValue={value}
      // Given no unit at all, it would show degrees.
      unit={unit || ' '}
      showUnits={units !== undefined}
      unitChange1={units?.[0]}
      unitChange2={units?.[1]}
      onConfirm={(typed, chosen) => keypad.handleConfirm(typed, chosen.trim())}
      onClose={() => keypad.close()}
    />
  );
});
