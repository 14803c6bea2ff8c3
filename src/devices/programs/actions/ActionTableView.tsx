/** The page of the action table. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Card, Page } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { TapGuardedRows } from '../../../widgets/TapGuardedRows';
import { colors } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { useDebouncedPress } from '../../../widgets/useDebouncedPress';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { type Column, TableHead, TableRow } from '../../kit/lists/TableRow';
import { EntryField } from '../numbers/EntryField';
import { type Action, ActionTable, tables } from './ActionTable';

const value: Column = { flex: 1, align: 'center' };
const layout: Column[] = [{ width: 18, align: 'center' }, value, value, value, { width: 34, align: 'right' }];

const buttons = {
  tick: { label: 'SC100019', picture: 'check', color: colors.good, ground: colors.goodSoft, act: 'store' },
  cross: { label: '删除', picture: 'close', color: colors.bad, ground: colors.badSoft, act: 'remove' },
} as const;

const ActionRow = observer(
  ({ screen, action, position }: { screen: ActionTable; action: Action; position: number }) => {
    const { label, picture, color, ground, act } = buttons[screen.state.unsavedKey === action.key ? 'tick' : 'cross'];
    const fields = screen.columns.map((column, n) => (
      <EntryField
        key={column.label}
        label={`${position} ${column.label}`}
        entry={action.cells[n]!}
        editing={screen.editing}
        style={styles.field}
      />
    ));
    // The second tap on "save" must not ask for the deletion.
    const { press } = useDebouncedPress(() => screen[act](action));
    // Its own key: a press that began on the one must not end on the other.
    const button = (
      <Touch
        key={act}
        label={`${t(label)} ${position}`}
        onPress={press}
        hitSlop={6}
        style={[styles.button, { backgroundColor: ground }]}
      >
        <Icon name={picture} size={20} color={color} />
      </Touch>
    );
    return (
      <View testID="action">
        <TableRow columns={layout} cells={[String(position), ...fields, button]} />
      </View>
    );
  },
);

const ActionTableView = ({ screen }: { screen: ActionTable }) => (
  <Page testID="actions">
    <Card style={styles.card}>
      <TableHead columns={layout} cells={['#', ...screen.columns.map(({ label }) => label), '']} />
      <TapGuardedRows>
        {screen.actions.map((action, n) => (
          <ActionRow key={action.key} screen={screen} action={action} position={n + 1} />
        ))}
      </TapGuardedRows>
    </Card>
    {screen.showsAdd ? (
      <Button text={`+ ${t('DIANYUANAI新增动作')}`} disabled={!screen.canAdd} onPress={() => screen.addNewAction()} />
    ) : null}
    <BusyOverlayView busy={screen.busy} />
  </Page>
);

const styles = StyleSheet.create({
  card: { paddingVertical: 8, paddingHorizontal: 12, gap: 4 },
  field: { width: '100%', minWidth: 0, paddingLeft: 0, paddingRight: 4 },
  button: { width: 32, height: 32, borderRadius: 16, alignItems: 'center', justifyContent: 'center' },
});

export default createScreenVariants(ActionTable, ActionTableView, tables);
