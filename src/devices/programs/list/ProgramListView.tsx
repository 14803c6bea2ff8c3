/** The page of every list of programs. */
import { StyleSheet, View } from 'react-native';

import { asScreens } from '../../../navigation/asScreen';
import { joined, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Empty } from '../../../widgets/Empty';
import { Page } from '../../../widgets/Page';
import { countText } from '../../kit/readings/counts';
import { kinds } from '../kinds/kinds';
import { ProgramCard } from './ProgramCard';
import { ProgramList } from './ProgramList';

function ProgramListView({ screen }: { screen: ProgramList }) {
  const { kind, measures, state } = screen;
  const buttons = (
    <View style={styles.buttons}>
      <Button
        text={t('添加')}
        picture="add"
        disabled={!state.originList}
        onPress={() => screen.add()}
        style={styles.add}
      />
      {kind.list.withActions ? (
        <Button
          text={joined(t('DIANYUANAI序列动作'), `(${countText(measures.state.count)})`)}
          tone="quiet"
          onPress={() => screen.openActions()}
          style={styles.actions}
        />
      ) : null}
    </View>
  );
  return (
    <Page testID="programs" fixed={buttons}>
      {state.originList?.length === 0 ? <Empty picture="schedule" lines={[t('暂无数据')]} /> : null}
      {screen.list.map(program => (
        <ProgramCard
          // A device may repeat a number.
          key={state.originList?.indexOf(program)}
          {...kind.card(program, measures)}
          on={program.status === 1}
          onSwitch={() => screen.toggle(program)}
          onDelete={() => screen.remove(program)}
          onExecute={kind.list.execute && (() => screen.execute(program))}
          onOpen={() => screen.edit(program)}
        />
      ))}
    </Page>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', gap: 12 },
  add: { flexGrow: 1 },
  actions: { flexShrink: 1, paddingHorizontal: 16 },
});

export const ListScreen = asScreens(ProgramList, ProgramListView, kinds);
