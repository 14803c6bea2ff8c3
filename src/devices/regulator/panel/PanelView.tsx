/** The view of a panel: a tab for each operating mode, and the controls for the reported mode. */
import { observer } from 'mobx-react-lite';
import type { ComponentType } from 'react';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { usePageSize } from '../../../widgets/usePageSize';
import { Switch } from '../../../widgets/entry/Switch';
import { SegmentedControl } from '../../../widgets/entry/SegmentedControl';
import { colors, cardPadding } from '../../../widgets/theme';
import { ChoiceRow } from '../../kit/page/ChoiceRow';
import { RelayButton } from '../../kit/page/RelayButton';
import { type Tile, TileGrid } from '../../kit/page/TileGrid';
import { parseSwitch } from '../../kit/readings/readings';
import { automaticMode, heatingOrHumidifying, type ListName, manualMode, smartMode } from '../status';
import { listDefinitions } from './listDefinitions';
import type { Panel } from './Panel';
import { LoopBox, ProgramBox } from './programAndLoopBoxes';
import { ValueRow } from './ValueRow';
import { chooseTextForUnit } from './valueDefinitions';

interface Props {
  panel: Panel;
}

const powerOnTexts = ['上电关闭', '上电打开', '上电保持'] as const;

function createListTile(panel: Panel, name: ListName): Tile {
  const { label, icon } = listDefinitions[name];
  const count = panel.counts[name];
  const detail = count ? `${count.current}/${count.total}` : '--';
  return { icon, label: t(label), detail, onPress: () => panel.openList(name) };
}

const ManualMode = observer(({ panel }: Props) => {
  const { output, loop, powerOnState, inching } = panel.status;
  const powerOnText = powerOnTexts[powerOnState];
  const tiles: Tile[] = [
    {
      icon: 'restart',
      label: powerOnText ? t(powerOnText) : '',
      accessibilityPrefix: t('SC1000257'),
      onPress: () => (panel.state.selectShangDianVisable = true),
    },
    {
      icon: 'inching',
      label: t(inching === 1 ? '点动' : '自锁'),
      accessibilityPrefix: t('SC1000171'),
      onPress: () => panel.inching.open(),
    },
    createListTile(panel, 'timers'),
    createListTile(panel, 'loops'),
  ];
  return (
    <>
      <View style={styles.output}>
        <RelayButton small on={output === 1} onPress={() => panel.toggleRelay()} />
        {loop ? <LoopBox panel={panel} loop={loop} /> : null}
      </View>
      <View style={styles.tiles}>
        <TileGrid tiles={tiles} />
      </View>
    </>
  );
});

const AutomaticMode = observer(({ panel }: Props) => {
  const { firstThreshold, secondThreshold, delay, delayOn, direction, unit } = panel.status;
  const directions = [
    { label: chooseTextForUnit(unit, 'INDEXWENDU01加热', '加湿'), value: true },
    { label: chooseTextForUnit(unit, 'INDEXWENDU01制冷', '除湿'), value: false },
  ];
  return (
    <View style={styles.rows}>
      <ValueRow panel={panel} name="first" value={firstThreshold} />
      <ChoiceRow
        label={t('INDEXWENDU01模式')}
        choices={directions}
        selected={direction === heatingOrHumidifying}
        onChoice={isHeating => panel.setDirection(isHeating)}
      />
      <ValueRow panel={panel} name="second" value={secondThreshold} />
      <ValueRow panel={panel} name="delay" value={delay} last>
        <Switch on={parseSwitch(delayOn)} label={t('INDEXWENDU01延时')} onPress={() => panel.toggleDelay()} />
      </ValueRow>
    </View>
  );
});

const programLists = ['sequences', 'curves', 'intervals'] as const;

const SmartMode = observer(({ panel }: Props) => (
  <>
    <ProgramBox panel={panel} />
    <View style={styles.tiles}>
      <TileGrid columns={3} tiles={programLists.map(name => createListTile(panel, name))} />
    </View>
  </>
));

const modeViews: Record<number, ComponentType<Props>> = {
  [manualMode]: ManualMode,
  [automaticMode]: AutomaticMode,
  [smartMode]: SmartMode,
};

export const PanelView = observer(({ panel }: Props) => {
  const { mode } = panel.status;
  const { width } = usePageSize();
  const ModeView = modeViews[mode];
  return (
    <View style={!ModeView && styles.withoutModeView}>
      <SegmentedControl
        label={t('INDEXWENDU01模式')}
        choices={[
          { label: t('手动'), value: manualMode },
          { label: t('自动'), value: automaticMode },
          { label: t('智能'), value: smartMode },
        ]}
        selected={mode}
        smallText={width < 380}
        onChoice={choice => panel.setMode(choice)}
      />
      {ModeView ? <ModeView panel={panel} /> : null}
    </View>
  );
});

const styles = StyleSheet.create({
  withoutModeView: { paddingBottom: cardPadding },
  rows: { paddingTop: 4 },
  output: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    paddingVertical: 12,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.line,
  },
  tiles: { marginHorizontal: -cardPadding },
});
