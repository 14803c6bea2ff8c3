/** The view of `RecordList`, for timers and for delays. */
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { AddButton } from '../../../widgets/buttons/AddButton';
import { Page } from '../../../widgets/Page';
import { TapGuardedRows } from '../../../widgets/TapGuardedRows';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import { recordStates } from '../../kit/schedules/recordCodes';
import { EntryCard } from '../EntryCard';
import { DeleteRecordDialog } from './DeleteRecordDialog';
import { recordKinds, RecordList } from './RecordList';

function RecordListView({ screen }: { screen: RecordList }) {
  const { state, kind } = screen;
  return (
    <>
      <Page testID="records">
        <ListPlaceholder
          list={state.dingShiList}
          hasLoadingFailed={state.hasLoadingFailed}
          onRetry={() => void screen.getAllDingShi()}
          emptyTexts={kind.emptyTexts.map(key => t(key))}
        />
        <TapGuardedRows>
          {state.dingShiList?.map(record => (
            <EntryCard
              key={record.businessId}
              lines={kind.formatLines(record)}
              on={record.state === recordStates.enabled}
              onSwitch={() => void screen.updateState(record)}
              onDelete={() => (state.recordToDelete = record)}
              onOpen={() => screen.editRecord(record)}
            />
          ))}
        </TapGuardedRows>
        <View style={styles.underAddButton} />
      </Page>
      <AddButton onPress={() => screen.addRecord()} />
      <DeleteRecordDialog
        visible={state.recordToDelete !== undefined}
        texts={kind.deleteTexts}
        lines={state.recordToDelete && kind.formatLines(state.recordToDelete)}
        onConfirm={() => screen.deleteDingShi()}
        onClose={() => (state.recordToDelete = undefined)}
      />
    </>
  );
}

const styles = StyleSheet.create({ underAddButton: { height: 64 } });

export default createScreenVariants(RecordList, RecordListView, recordKinds);
