/** The row of a form that shows its country and dial code, with the picker that changes them. */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { Icon } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { CountryPickerModal } from './CountryPickerModal';

/** What the owner's state holds for it. */
export interface CountryState {
  /** The dial code with its plus sign. */
  textQuHaoInputValue: string;
  textQuHaoInputName: string;
  /** The picker is open. */
  modalShow: boolean;
}

export const CountryRow = observer(({ state, last }: { state: CountryState; last?: boolean }) => (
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
