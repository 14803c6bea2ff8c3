/** The list for all kinds of program. */
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { joinTexts, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Page } from '../../../widgets/Page';
import { TapGuardedRows } from '../../../widgets/TapGuardedRows';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import { formatEntryCount } from '../../kit/readings/entryCounts';
import { kinds } from '../kinds/kinds';
import type { Program } from '../kinds/program';
import { ProgramCard } from './ProgramCard';
import { ProgramList } from './ProgramList';

/**
 * Returns the React key of a program's card. The id alone isn't enough, because a device may send the same id twice.
 */
function getProgramKey(program: Program, programs: readonly Program[]): string {
  const programsWithId = programs.filter(({ id }) => id === program.id);
  return `${program.id} ${programsWithId.indexOf(program)}`;
}

function ProgramListView({ screen }: { screen: ProgramList }) {
  const { kind, units, state } = screen;
  const buttons = (
    <View style={styles.buttons}>
      <Button
        text={t('添加')}
        icon="add"
        disabled={!screen.canAdd}
        onPress={() => screen.addProgram()}
        style={styles.add}
      />
      {kind.list.hasActionTable ? (
        <Button
          text={joinTexts(t('DIANYUANAI序列动作'), `(${formatEntryCount(units.state.count)})`)}
          tone="quiet"
          onPress={() => screen.openActionTable()}
          style={styles.actions}
        />
      ) : null}
    </View>
  );
  return (
    <Page testID="programs" footer={buttons}>
      <ListPlaceholder
        list={state.originList}
        hasLoadingFailed={screen.listRequest.state.hasLoadingFailed}
        onRetry={() => screen.listRequest.retry()}
        icon="schedule"
        emptyTexts={[t('暂无数据')]}
      />
      <TapGuardedRows>
        {screen.programs.map(program => (
          <ProgramCard
            key={getProgramKey(program, screen.programs)}
            {...kind.formatCard(program, units)}
            on={screen.isOn(program)}
            onSwitch={() => screen.toggleProgram(program)}
            onDelete={() => screen.removeProgram(program)}
            onExecute={kind.list.executeOptions && (() => screen.askToStartProgram(program))}
            onOpen={() => screen.openEditor(program)}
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
