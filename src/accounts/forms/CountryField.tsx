/** A form field that shows the country and dial code, and opens the country picker. */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { Icon } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { CountryPickerModal } from './CountryPickerModal';

/** The part of the screen's state that `CountryField` shows and changes. */
export interface CountryFieldState {
  /** The dial code with its plus sign. */
  textQuHaoInputValue: string;
  /** The country's name. */
  textQuHaoInputName: string;
  /** Whether the country picker is open. */
  modalShow: boolean;
}

export const CountryField = observer(({ state, last }: { state: CountryFieldState; last?: boolean }) => (
  <>
    <Touch onPress={() => (state.modalShow = true)} style={[styles.row, !last && styles.line]} testID="country">
      <Icon name="globe" size={20} color={colors.quiet} />
      <Text style={styles.name}>{`${state.textQuHaoInputName}（${state.textQuHaoInputValue}）`}</Text>
      <Icon name="down" size={20} color={colors.faint} />
    </Touch>
    <CountryPickerModal
      modalShow={state.modalShow}
      onSelect={(textQuHaoInputValue, textQuHaoInputName) =>
        Object.assign(state, { textQuHaoInputValue, textQuHaoInputName })
      }
      onClose={() => (state.modalShow = false)}
    />
  </>
));

const styles = StyleSheet.create({
  row: { minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: 10 },
  line: { borderBottomWidth: 1, borderBottomColor: colors.line },
  name: { flex: 1, fontSize: font.text },
});
