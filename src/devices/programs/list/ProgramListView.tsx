/** The page of every list of programs. */
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { joinTexts, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Page } from '../../../widgets/Page';
import { TapGuardedRows } from '../../../widgets/TapGuardedRows';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import { formatCount } from '../../kit/readings/counts';
import { kinds } from '../kinds/kinds';
import { ProgramCard } from './ProgramCard';
import { ProgramList } from './ProgramList';

function ProgramListView({ screen }: { screen: ProgramList }) {
  const { kind, units, state } = screen;
  const buttons = (
    <View style={styles.buttons}>
      <Button
        text={t('添加')}
        icon="add"
        disabled={!state.originList}
        onPress={() => screen.add()}
        style={styles.add}
      />
      {kind.list.hasActionTable ? (
        <Button
          text={joinTexts(t('DIANYUANAI序列动作'), `(${formatCount(units.state.count)})`)}
          tone="quiet"
          onPress={() => screen.openActions()}
          style={styles.actions}
        />
      ) : null}
    </View>
  );
  return (
    <Page testID="programs" footer={buttons}>
      <ListPlaceholder
        list={state.originList}
        isLost={screen.wait.state.isLost}
        onRetry={() => screen.wait.retry()}
        icon="schedule"
        emptyTexts={[t('暂无数据')]}
      />
      <TapGuardedRows>
        {screen.list.map(program => (
          <ProgramCard
            // A device may repeat a number.
            key={`${program.id} ${screen.list.filter(({ id }) => id === program.id).indexOf(program)}`}
            {...kind.card(program, units)}
            on={screen.isOn(program)}
            onSwitch={() => screen.toggle(program)}
            onDelete={() => screen.remove(program)}
            onExecute={kind.list.execute && (() => screen.execute(program))}
            onOpen={() => screen.edit(program)}
          />
        ))}
      </TapGuardedRows>
    </Page>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', gap: 12 },
  add: { flexGrow: 1 },
  actions: { flexShrink: 1, paddingHorizontal: 16 },
});

export default createScreenVariants(ProgramList, ProgramListView, kinds);
