/** An overview of all channels. Each has a column with its fault, its reading and the state of its output. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { usePageSize } from '../../../widgets/usePageSize';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font, cardPadding } from '../../../widgets/theme';
import { WorkStateIcon } from '../../kit/page/WorkStateIcon';
import { unitSymbol } from '../../kit/readings/temperatureUnits';
import { getYiChangZhuangTai } from '../../kit/readings/readings';
import { huoQuGongZuoZhuangTaiImg } from '../../kit/readings/workStates';
import type { Panel } from '../panel/Panel';
import { SplitReading } from '../../kit/page/SplitReading';
import { automaticMode, smartMode } from '../status';
import type { MultiChannelController } from './MultiChannelController';

/** Narrower columns would be unreadable on a phone. Further channels go into another row. */
const maxColumns = 4;

const OutputState = observer(({ panel: { status } }: { panel: Panel }) => {
  if (status.mode === automaticMode || status.mode === smartMode) {
    const state = huoQuGongZuoZhuangTaiImg(status.workState);
    return state ? (
      <>
        <WorkStateIcon {...state} size={24} />
        <Text style={styles.small}>{t(state.text)}</Text>
      </>
    ) : null;
  }
  const on = status.output === 1;
  return (
    <>
      <Icon name="radio" color={on ? colors.good : colors.bad} />
      <Text style={styles.small}>{t(on ? '工作中' : '停止工作')}</Text>
    </>
  );
});

const ChannelReading = observer(({ panel: { status }, large }: { panel: Panel; large: number }) => (
  <SplitReading
    value={status.reading}
    unit={unitSymbol(status.unit, { fahrenheit: '°F', fallback: '' })}
    largeFontSize={large}
    smallFontSize={Math.max(10, large * 0.48)}
  />
));

interface ChannelColumnProps {
  screen: MultiChannelController;
  panel: Panel;
  channelIndex: number;
  columnCount: number;
  readingSize: number;
}

const ChannelColumn = observer(({ screen, panel, channelIndex, columnCount, readingSize }: ChannelColumnProps) => {
  const { fault } = panel.status;
  const isFirstInRow = channelIndex % columnCount === 0;
  return (
    <View style={[styles.column, { width: `${100 / columnCount}%` }]} testID={`overview-${channelIndex + 1}`}>
      {isFirstInRow ? null : <View style={styles.divider} />}
      <Text numberOfLines={1} style={styles.small}>
        {screen.getChannelName(channelIndex)}
      </Text>
      <Text style={[styles.small, styles.fault, { color: fault === 0 ? colors.good : colors.bad }]}>
        {getYiChangZhuangTai(fault) ?? ' '}
      </Text>
      <ChannelReading panel={panel} large={readingSize} />
      <OutputState panel={panel} />
    </View>
  );
});

export const ChannelOverview = observer(({ screen }: { screen: MultiChannelController }) => {
  const { width } = usePageSize();
  const { channels } = screen;
  if (!channels.length) return null;
  const rowCount = Math.ceil(channels.length / maxColumns);
  const columnCount = Math.ceil(channels.length / rowCount);
  const columnWidth = (width - 2 * cardPadding) / columnCount;
  const readingSize = Math.min(34, Math.floor(columnWidth / 3.7));
  return (
    <View style={styles.all}>
      {channels.map((panel, channelIndex) => (
        <ChannelColumn
          key={panel.options.macAddress}
          screen={screen}
          panel={panel}
          channelIndex={channelIndex}
          columnCount={columnCount}
          readingSize={readingSize}
        />
      ))}
    </View>
  );
});

const styles = StyleSheet.create({
  all: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    marginHorizontal: -cardPadding,
    paddingVertical: 4,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.line,
  },
  column: { alignItems: 'center', gap: 3, paddingVertical: 10, paddingHorizontal: 1 },
  divider: { position: 'absolute', left: 0, top: 12, bottom: 12, width: 1, backgroundColor: colors.line },
  small: { fontSize: font.tiny, lineHeight: 15, textAlign: 'center', color: colors.quiet },
  fault: { fontWeight: '600' },
});
