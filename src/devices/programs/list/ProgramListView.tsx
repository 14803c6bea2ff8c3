/** The page of every list of programs. */
import { StyleSheet, View } from 'react-native';

import { asScreens } from '../../../navigation/asScreen';
import { joined, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Page } from '../../../widgets/Page';
import { SettlingRows } from '../../../widgets/SettlingRows';
import { ListState } from '../../kit/lists/ListState';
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
      <ListState
        list={state.originList}
        isLost={screen.wait.state.isLost}
        onRetry={() => screen.wait.retry()}
        picture="schedule"
        lines={[t('暂无数据')]}
      />
      <SettlingRows>
        {screen.list.map(program => (
          <ProgramCard
            // A device may repeat a number.
            key={`${program.id} ${screen.list.filter(({ id }) => id === program.id).indexOf(program)}`}
            {...kind.card(program, measures)}
            on={screen.isOn(program)}
            onSwitch={() => screen.toggle(program)}
            onDelete={() => screen.remove(program)}
            onExecute={kind.list.execute && (() => screen.execute(program))}
            onOpen={() => screen.edit(program)}
          />
        ))}
      </SettlingRows>
    </Page>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', gap: 12 },
  add: { flexGrow: 1 },
  actions: { flexShrink: 1, paddingHorizontal: 16 },
});

export default asScreens(ProgramList, ProgramListView, kinds);
