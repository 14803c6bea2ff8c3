/** What the page of the notice items shows: a row for each alarm, a column for each channel. */
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Card, CardHeader, Page } from '../../widgets/Page';
import { colors } from '../../widgets/theme';
import { CheckboxIcon } from '../../widgets/entry/Checkbox';
import { Touch } from '../../widgets/Touch';
import { ListPlaceholder } from '../kit/lists/ListPlaceholder';
import { type Column, TableHead, TableRow } from '../kit/lists/TableRow';
import { channelColumns } from '../kit/settings/noticeChannels';
import { NoticeItems } from './NoticeItems';

const columns: Column[] = [
  { flex: 1.25, align: 'left' },
  ...channelColumns.map((): Column => ({ flex: 1, align: 'center' })),
];

const NoticeItemsView = ({ screen }: { screen: NoticeItems }) => {
  const { itemsNotice, isLost } = screen.state;
  const renderCheckboxes = (row: number, name: string) =>
    channelColumns.map(channel => {
      const item = screen.itemsOfChannel(channel)?.[row];
      const isChecked = item?.businessId !== undefined;
      return (
        <Touch
          key={channel.noticeItemsType}
          role="checkbox"
          on={isChecked}
          disabled={!item}
          label={`${name} ${t(channel.texts.noticeItemsColumn)}`.trim()}
          onPress={() => item && void screen.toggle(channel, item)}
          style={styles.mark}
          testID="mark"
        >
          <CheckboxIcon on={isChecked} size={24} />
        </Touch>
      );
    });
  return (
    <Page>
      <Card style={styles.card}>
        <CardHeader title={t('通知项维护')} />
        <TableHead
          columns={columns}
          cells={[t('通知项目'), ...channelColumns.map(({ texts }) => t(texts.noticeItemsColumn))]}
        />
        <ListPlaceholder list={itemsNotice} isLost={isLost} onRetry={() => void screen.load()} />
        {itemsNotice?.map(({ name }, row) => (
          // oxlint-disable-next-line react/no-array-index-key -- the list is loaded once
          <View key={row} style={row > 0 && styles.line}>
            <TableRow columns={columns} cells={[name, ...renderCheckboxes(row, name)]} />
          </View>
        ))}
      </Card>
    </Page>
  );
};

export default createScreen(NoticeItems, NoticeItemsView);

const styles = StyleSheet.create({
  card: { paddingBottom: 8 },
  line: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.line },
  mark: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
});
