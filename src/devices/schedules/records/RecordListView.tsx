/** The timer list and the delay list. */
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { AddButton } from '../../../widgets/buttons/AddButton';
import { Page } from '../../../widgets/Page';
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
        {state.dingShiList?.map(record => (
          <EntryCard
            key={record.businessId}
            lines={kind.lines(record)}
            on={record.state === '0'}
            onSwitch={() => void screen.updateState(record)}
            onDelete={() => (state.deleteDingShibusinessId = record.businessId)}
            onOpen={() => screen.change(record)}
          />
        ))}
        <View style={styles.underAddButton} />
      </Page>
      <AddButton onPress={() => screen.add()} />
      <DeleteQuestion
        visible={state.deleteDingShibusinessId !== ''}
        texts={kind.question}
        onConfirm={() => screen.deleteDingShi()}
        onClose={() => (state.deleteDingShibusinessId = '')}
      />
    </>
  );
}

const styles = StyleSheet.create({ underAddButton: { height: 64 } });

export const TimerList = asScreen(RecordList, RecordListView, recordKinds.timer);
export const DelayList = asScreen(RecordList, RecordListView, recordKinds.delay);
