/** The view of the action table. */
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
import { useDoubleTapGuard } from '../../../widgets/useDoubleTapGuard';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { type Column, TableHeader, TableRow } from '../../kit/lists/TableRow';
import { NumberDraftField } from '../numbers/NumberDraftField';
import { type Action, ActionTable, tables } from './ActionTable';

const valueColumn: Column = { flex: 1, align: 'center' };
const columns: Column[] = [
  { width: 18, align: 'center' },
  valueColumn,
  valueColumn,
  valueColumn,
  { width: 34, align: 'right' },
];

const buttons = {
  save: { label: 'SC100019', icon: 'check', color: colors.good, background: colors.goodSoft, method: 'saveAction' },
  delete: { label: '删除', icon: 'close', color: colors.bad, background: colors.badSoft, method: 'removeAction' },
} as const;

const ActionRow = observer(
  ({ screen, action, position }: { screen: ActionTable; action: Action; position: number }) => {
    const { label, icon, color, background, method } = buttons[screen.isUnsaved(action) ? 'save' : 'delete'];
    const fields = screen.columns.map((column, n) => (
      <NumberDraftField
        key={column.label}
        label={`${position} ${column.label}`}
        draft={action.cells[n]!}
        editing={screen.editing}
        style={styles.field}
      />
    ));
    // The second tap of a double tap on "save" must not hit the delete button, which appears in the same place.
    const { press } = useDoubleTapGuard(() => screen[method](action));
    // With a key for each button, a press that starts on one of them can't end on the other.
    const button = (
      <Touch
        key={method}
        label={`${t(label)} ${position}`}
        onPress={press}
        hitSlop={6}
        style={[styles.button, { backgroundColor: background }]}
      >
        <Icon name={icon} size={20} color={color} />
      </Touch>
    );
    return (
      <View testID="action">
        <TableRow columns={columns} cells={[String(position), ...fields, button]} />
      </View>
    );
  },
);

const ActionTableView = ({ screen }: { screen: ActionTable }) => (
  <Page testID="actions">
    <Card style={styles.card}>
      <TableHeader columns={columns} cells={['#', ...screen.columns.map(({ label }) => label), '']} />
      <TapGuardedRows>
        {screen.actions.map((action, n) => (
          <ActionRow key={action.key} screen={screen} action={action} position={n + 1} />
        ))}
      </TapGuardedRows>
    </Card>
    {screen.showsAddButton ? (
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
