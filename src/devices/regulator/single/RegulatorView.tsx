/** The view of a regulator's screen. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { Card, Page } from '../../../widgets/Page';
import { SegmentedControl } from '../../../widgets/entry/SegmentedControl';
import { cardPadding } from '../../../widgets/theme';
import { KeypadView } from '../../kit/entry/KeypadView';
import { OffsetDialog } from '../../kit/entry/OffsetDialog';
import { HistoryCard } from '../../kit/history/HistoryCard';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { WhileOnline } from '../../kit/page/OfflineView';
import { PanelDialogs } from '../panel/PanelDialogs';
import { PanelView } from '../panel/PanelView';
import { AlarmCard } from './AlarmCard';
import type { RegulatorHistory } from './RegulatorHistory';
import { Regulator } from './Regulator';
import { getOffsetTitle, ReadingCard } from './ReadingCard';

interface Props {
  screen: Regulator;
}

/**
 * An observer of its own, so that new chips or another selection redraw this card and not the
 * whole page.
 */
const Chart = observer(({ history }: { history: RegulatorHistory }) => {
  const { selectDateList, dangQianXuanZhong } = history.state;
  // The `day` is both label and value, so a choice can go straight to `selectDay`, which looks the
  // chip up by that text.
  const chips = selectDateList.map(({ day }) => ({ label: day, value: day }));
  // There are no chips before the first load, or if no sample is from the last 72 hours. The card
  // then has neither the chips nor the slider.
  return (
    <HistoryCard window={history.window} withoutSlider={!chips.length}>
      {chips.length ? (
        <View style={styles.chips}>
          <SegmentedControl
            small
            label={chips.map(({ label }) => label).join(' ')}
            choices={chips}
            selected={dangQianXuanZhong}
            onChoice={day => history.selectDay(day)}
          />
        </View>
      ) : null}
    </HistoryCard>
  );
});

/**
 * Stays mounted; `isShowJiaoZheng` decides whether it is visible. Closing just clears that flag
 * and sends nothing to the device. The title and the unit follow the status, so they change if the
 * device reports another unit.
 */
const CalibrationDialog = observer(({ screen: { offset, panel } }: Props) => (
  <OffsetDialog
    visible={offset.state.isShowJiaoZheng}
    title={getOffsetTitle(panel.status.unit)}
    unit={panel.displayedUnit}
    limit={offset.maxOffset}
    value={offset.form.values.jiaoZhengWenDu}
    isInvalid={offset.isTooLarge}
    onChangeText={text => offset.changeOffset(text)}
    onConfirm={() => offset.confirm()}
    onClose={() => (offset.state.isShowJiaoZheng = false)}
  />
));

/**
 * The chart is outside `WhileOnline` because its samples come from the cloud log, which can be
 * read while the device is offline. The overlay, the dialogs and the keypad are outside too, so
 * the online state doesn't affect whether they are rendered.
 */
const RegulatorView = ({ screen }: Props) => (
  <Page testID="regulator">
    {/* The controls are also shown while it is still unknown whether the device is online. */}
    <WhileOnline isOnline={screen.state.zaiXian !== false}>
      <ReadingCard screen={screen} />
      <Card style={styles.modes}>
        <PanelView panel={screen.panel} />
      </Card>
      <AlarmCard screen={screen} />
    </WhileOnline>
    <Chart history={screen.history} />
    <BusyOverlayView busy={screen.busy} />
    <CalibrationDialog screen={screen} />
    <PanelDialogs panel={screen.panel} />
    <KeypadView keypad={screen.keypad} />
  </Page>
);

const styles = StyleSheet.create({
  modes: { paddingTop: cardPadding },
  chips: { alignItems: 'center', paddingTop: 2, paddingBottom: 8 },
});

export default createScreen(Regulator, RegulatorView);
