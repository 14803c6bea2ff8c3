/** What the page of the notice items shows: a row for each alarm, a column for each channel. */
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../navigation/asScreen';
import { t } from '../../shell/i18n';
import { Card, CardHead, Page } from '../../widgets/Page';
import { colors } from '../../widgets/theme';
import { TickMark } from '../../widgets/entry/Tick';
import { Touch } from '../../widgets/Touch';
import { ListState } from '../kit/lists/ListState';
import { type Column, TableHead, TableRow } from '../kit/lists/Table';
import { channelColumns } from '../kit/settings/noticeChannels';
import { NoticeItems } from './NoticeItems';

const columns: Column[] = [
  { flex: 1.25, align: 'left' },
  ...channelColumns.map((): Column => ({ flex: 1, align: 'center' })),
];

const NoticeItemsView = ({ screen }: { screen: NoticeItems }) => {
  const { itemsNotice, isLost } = screen.state;
  const marksIn = (row: number, name: string) =>
    channelColumns.map(channel => {
      const mark = screen.marksOf(channel)?.[row];
      const on = mark?.businessId !== undefined;
      return (
        <Touch
          key={channel.items}
          role="checkbox"
          on={on}
          disabled={!mark}
          label={`${name} ${t(channel.texts.column)}`.trim()}
          onPress={() => mark && void screen.tap(channel, mark)}
          style={styles.mark}
          testID="mark"
        >
          <TickMark on={on} size={24} />
        </Touch>
      );
    });
  return (
    <Page>
      <Card style={styles.card}>
        <CardHead title={t('通知项维护')} />
        <TableHead columns={columns} cells={[t('通知项目'), ...channelColumns.map(({ texts }) => t(texts.column))]} />
        <ListState list={itemsNotice} isLost={isLost} onRetry={() => void screen.load()} />
        {itemsNotice?.map(({ name }, row) => (
          // oxlint-disable-next-line react/no-array-index-key -- the list is loaded once
          <View key={row} style={row > 0 && styles.line}>
            <TableRow columns={columns} cells={[name, ...marksIn(row, name)]} />
          </View>
        ))}
      </Card>
    </Page>
  );
};

export default asScreen(NoticeItems, NoticeItemsView);

const styles = StyleSheet.create({
  card: { paddingBottom: 8 },
  line: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.line },
  mark: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
});
