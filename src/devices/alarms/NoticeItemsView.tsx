/** A table of checkboxes with a row for each alarm and a column for each channel. */
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Card, CardHeader, Page } from '../../widgets/Page';
import { colors } from '../../widgets/theme';
import { CheckboxIcon } from '../../widgets/entry/Checkbox';
import { Touch } from '../../widgets/Touch';
import { ListPlaceholder } from '../kit/lists/ListPlaceholder';
import { type Column, TableHeader, TableRow } from '../kit/lists/TableRow';
import { channelsInColumnOrder } from '../kit/settings/noticeChannels';
import { NoticeItems } from './NoticeItems';

const columns: Column[] = [
  { flex: 1.25, align: 'left' },
  ...channelsInColumnOrder.map((): Column => ({ flex: 1, align: 'center' })),
];

const NoticeItemsView = ({ screen }: { screen: NoticeItems }) => {
  const { itemsNotice } = screen.state;
  const renderCheckboxes = (row: number, name: string) =>
    channelsInColumnOrder.map(channel => {
      const item = screen.getChannelItems(channel)?.[row];
      const isChecked = item?.businessId !== undefined;
      return (
        <Touch
          key={channel.noticeItemsType}
          role="checkbox"
          on={isChecked}
          disabled={!item}
          label={`${name} ${t(channel.texts.noticeItemsColumn)}`.trim()}
          onPress={() => item && void screen.toggleCheckbox(channel, item)}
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
        <TableHeader
          columns={columns}
          cells={[t('通知项目'), ...channelsInColumnOrder.map(({ texts }) => t(texts.noticeItemsColumn))]}
        />
        <ListPlaceholder
          list={itemsNotice}
          hasLoadingFailed={screen.hasLoadingFailed}
          onRetry={() => void screen.loadNoticeItems()}
        />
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
