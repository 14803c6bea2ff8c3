/** All channels at a glance, a column each: fault, reading, and what the output is doing. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { useColumn } from '../../../widgets/column';
import { Picture } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font, space } from '../../../widgets/theme';
import { WorkPicture } from '../../kit/page/WorkPicture';
import { unitSign } from '../../kit/readings/degrees';
import { getYiChangZhuangTai } from '../../kit/readings/readings';
import { huoQuGongZuoZhuangTaiImg } from '../../kit/readings/workStates';
import type { Panel } from '../panel/Panel';
import { SplitReading } from '../../kit/page/SplitReading';
import { automatic, smart } from '../status';
import type { MultiChannel } from './MultiChannel';

/** More columns could not be read on a phone: they go on in another row. */
const mostAcross = 4;

const Doing = observer(({ panel: { status } }: { panel: Panel }) => {
  if (status.mode === automatic || status.mode === smart) {
    const state = huoQuGongZuoZhuangTaiImg(status.work);
    return state ? (
      <>
        <WorkPicture {...state} size={24} />
        <Text style={styles.small}>{t(state.text)}</Text>
      </>
    ) : null;
  }
  const on = status.output === 1;
  return (
    <>
      <Picture name="radio" color={on ? colors.good : colors.bad} />
      <Text style={styles.small}>{t(on ? '工作中' : '停止工作')}</Text>
    </>
  );
});

const Reading = observer(({ panel: { status }, large }: { panel: Panel; large: number }) => (
  <SplitReading
    value={status.reading}
    unit={unitSign(status.unit, '°F', '')}
    large={large}
    small={Math.max(10, large * 0.48)}
  />
));

interface ColumnProps {
  screen: MultiChannel;
  panel: Panel;
  ch: number;
  across: number;
  large: number;
}

const Column = observer(({ screen, panel, ch, across, large }: ColumnProps) => {
  const { fault } = panel.status;
  return (
    <View style={[styles.column, { width: `${100 / across}%` }]} testID={`overview-${ch + 1}`}>
      {ch % across ? <View style={styles.divider} /> : null}
      <Text numberOfLines={1} style={styles.small}>
        {screen.nameOf(ch)}
      </Text>
      <Text style={[styles.small, styles.fault, { color: fault === 0 ? colors.good : colors.bad }]}>
        {getYiChangZhuangTai(fault) ?? ' '}
      </Text>
      <Reading panel={panel} large={large} />
      {screen.state.isOffline ? null : <Doing panel={panel} />}
    </View>
  );
});

export const Overview = observer(({ screen }: { screen: MultiChannel }) => {
  const { width } = useColumn();
  const { channels } = screen;
  if (!channels.length) return null;
  const across = Math.ceil(channels.length / Math.ceil(channels.length / mostAcross));
  const large = Math.min(34, Math.floor((width - 2 * space) / across / 3.7));
  return (
    <View style={styles.all}>
      {channels.map((panel, ch) => (
        <Column key={panel.plan.macAddress} {...{ screen, panel, ch, across, large }} />
      ))}
    </View>
  );
});

const styles = StyleSheet.create({
  all: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    marginHorizontal: -space,
    paddingVertical: 4,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.line,
  },
  column: { alignItems: 'center', gap: 3, paddingVertical: 10, paddingHorizontal: 1 },
  divider: { position: 'absolute', left: 0, top: 12, bottom: 12, width: 1, backgroundColor: colors.line },
  small: { fontSize: font.tiny, lineHeight: 15, textAlign: 'center', color: colors.quiet },
  fault: { fontWeight: '600' },
});
