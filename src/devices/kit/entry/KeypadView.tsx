/** Shows the keypad of a screen while it is open. */
import { observer } from 'mobx-react-lite';

import { WenDuKeyboard } from '../../../widgets/keypad/WenDuKeyboard';
import type { Keypad } from './Keypad';

export const KeypadView = observer(({ keypad }: { keypad: Keypad }) => {
  const { request } = keypad.state;
  return request ? (
    <WenDuKeyboard
      {...request}
      onConfirm={(typed, unit) => keypad.handleConfirm(typed, unit)}
      onTooManyDigits={() => keypad.rejectTooManyDigits()}
      onClose={() => keypad.close()}
    />
  ) : null;
});
