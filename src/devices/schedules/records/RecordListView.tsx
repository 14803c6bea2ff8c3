/** The timer list and the delay list. */
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { AddButton } from '../../../widgets/buttons/AddButton';
import { Page } from '../../../widgets/Page';
import { TapGuardedRows } from '../../../widgets/TapGuardedRows';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import { EntryCard } from '../EntryCard';
import { DeleteQuestion } from './DeleteQuestion';
import { recordKinds, RecordList } from './RecordList';

function RecordListView({ screen }: { screen: RecordList }) {
  const { state, kind } = screen;
  return (
    <>
      <Page testID="records">
        <ListPlaceholder
          list={state.dingShiList}
          isLost={state.isLost}
          onRetry={() => void screen.getAllDingShi()}
          emptyTexts={kind.emptyTexts.map(key => t(key))}
        />
        <TapGuardedRows>
          {state.dingShiList?.map(record => (
            <EntryCard
              key={record.businessId}
              lines={kind.lines(record)}
              on={record.state === '0'}
              onSwitch={() => void screen.updateState(record)}
              onDelete={() => (state.deleting = record)}
              onOpen={() => screen.change(record)}
            />
          ))}
        </TapGuardedRows>
        <View style={styles.underAddButton} />
      </Page>
      <AddButton onPress={() => screen.add()} />
      <DeleteQuestion
        visible={state.deleting !== undefined}
        texts={kind.deleteTexts}
        lines={state.deleting && kind.lines(state.deleting)}
        onConfirm={() => screen.deleteDingShi()}
        onClose={() => (state.deleting = undefined)}
      />
    </>
  );
}

const styles = StyleSheet.create({ underAddButton: { height: 64 } });

export default createScreenVariants(RecordList, RecordListView, recordKinds);
