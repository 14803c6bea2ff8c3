/** The timer list and the delay list. */
import { StyleSheet, View } from 'react-native';

import { asScreens } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { AddButton } from '../../../widgets/buttons/AddButton';
import { Page } from '../../../widgets/Page';
import { SettlingRows } from '../../../widgets/SettlingRows';
import { ListState } from '../../kit/lists/ListState';
import { EntryCard } from '../EntryCard';
import { DeleteQuestion } from './DeleteQuestion';
import { recordKinds, RecordList } from './RecordList';

function RecordListView({ screen }: { screen: RecordList }) {
  const { state, kind } = screen;
  return (
    <>
      <Page testID="records">
        <ListState
          list={state.dingShiList}
          isLost={state.isLost}
          onRetry={() => void screen.getAllDingShi()}
          lines={kind.empty.map(key => t(key))}
        />
        <SettlingRows>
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
        </SettlingRows>
        <View style={styles.underAddButton} />
      </Page>
      <AddButton onPress={() => screen.add()} />
      <DeleteQuestion
        visible={state.deleting !== undefined}
        texts={kind.question}
        lines={state.deleting && kind.lines(state.deleting)}
        onConfirm={() => screen.deleteDingShi()}
        onClose={() => (state.deleting = undefined)}
      />
    </>
  );
}

const styles = StyleSheet.create({ underAddButton: { height: 64 } });

export default asScreens(RecordList, RecordListView, recordKinds);
