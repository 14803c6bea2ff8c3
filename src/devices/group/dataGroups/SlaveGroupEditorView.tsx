/** The form of a data group below the choice of slave. */
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { chinese } from '../../../shell/i18n';
import { colors, space } from '../../../widgets/theme';
import { DataGroupPage } from '../../kit/dataGroups/DataGroupPage';
import { SlaveChips, SlavePicker } from '../choice/SlaveChips';
import { SlaveGroupEditor } from './SlaveGroupEditor';

const SlaveGroupEditorView = ({ screen }: { screen: SlaveGroupEditor }) => (
  <>
    <View style={styles.chips} testID="slave-chips">
      <SlaveChips choice={screen.choice} word={chinese} />
    </View>
    <DataGroupPage form={screen.form} />
    <SlavePicker choice={screen.choice} word={chinese} />
  </>
);

const styles = StyleSheet.create({
  chips: { paddingHorizontal: space, paddingVertical: 8, backgroundColor: colors.card },
});

export default asScreen(SlaveGroupEditor, SlaveGroupEditorView);
