/** The screen that edits the data groups of slaves: the choice of slave, and the form. */
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { keepChinese } from '../../../shell/i18n';
import { colors, cardPadding } from '../../../widgets/theme';
import { DataGroupPage } from '../../kit/dataGroups/DataGroupPage';
import { SlaveChips, SlavePicker } from '../choice/SlaveChips';
import { SlaveGroupEditor } from './SlaveGroupEditor';

/**
 * The chips and the picker share `screen.choice`, and the form takes its units and addresses from
 * the same object. A choice made through `selectDev` therefore resets the form and redirects its
 * queries and writes, with no wiring between the components here.
 */
const SlaveGroupEditorView = ({ screen }: { screen: SlaveGroupEditor }) => (
  <>
    <View style={styles.chips} testID="slave-chips">
      <SlaveChips choice={screen.choice} translate={keepChinese} />
    </View>
    <DataGroupPage form={screen.form} />
    <SlavePicker choice={screen.choice} translate={keepChinese} />
  </>
);

const styles = StyleSheet.create({
  chips: { paddingHorizontal: cardPadding, paddingVertical: 8, backgroundColor: colors.card },
});

export default createScreen(SlaveGroupEditor, SlaveGroupEditorView);
