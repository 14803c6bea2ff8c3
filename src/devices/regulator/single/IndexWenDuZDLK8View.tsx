/** What a regulator's page shows. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { ValueDialog } from '../../../widgets/overlay/valueDialogs';
import { Card, Page } from '../../../widgets/Page';
import { Segments } from '../../../widgets/entry/Segments';
import { space } from '../../../widgets/theme';
import { KeypadView } from '../../kit/entry/KeypadView';
import { HistoryCard } from '../../kit/history/HistoryCard';
import { BusyCover } from '../../kit/line/BusyCover';
import { PanelDialogs } from '../panel/PanelDialogs';
import { PanelView } from '../panel/PanelView';
import { AlarmCard } from './AlarmCard';
import type { History } from './History';
import { IndexWenDuZDLK8 } from './IndexWenDuZDLK8';
import { offsetTitle, RingCard } from './RingCard';

interface Props {
  screen: IndexWenDuZDLK8;
}

/**
 * Chips and slider come together: both are missing until the samples are loaded and at least one
 * day holds a sample. With samples from the last 24 hours only, `24h` is the single chip.
 */
const Chart = observer(({ history }: { history: History }) => {
  // Read inside the observer, so the card is drawn again when the samples arrive or another day is
  // marked.
  const { selectDateList, dangQianXuanZhong } = history.state;
  const chips = selectDateList.map(({ day }) => ({ label: day, value: day }));
  return (
    <HistoryCard window={history.window} withoutSlider={!chips.length}>
      {chips.length ? (
        <View style={styles.chips}>
          <Segments
            small
            label={chips.map(({ label }) => label).join(' ')}
            choices={chips}
            marked={dangQianXuanZhong}
            onChoice={day => history.choose(day)}
          />
        </View>
      ) : null}
    </HistoryCard>
  );
});

/**
 * The field shows the draft, so typed text stays in place while reports come in. Closing only
 * hides the dialog; the typed text is dropped when it is opened the next time.
 */
const OffsetDialog = observer(({ screen: { offset, panel } }: Props) => (
  <ValueDialog
    visible={offset.state.isShowJiaoZheng}
    title={offsetTitle(panel.status.unit)}
    field={{ label: t('SC1000255'), value: offset.form.shown.jiaoZhengWenDu, onChangeText: text => offset.type(text) }}
    onConfirm={() => offset.confirm()}
    onClose={() => (offset.state.isShowJiaoZheng = false)}
  />
));

/**
 * `isOffline` compares with `false` because `zaiXian` is undefined until the broker has spoken,
 * and the panel shouldn't look offline during that time. The cover, the dialogs and the keypad
 * come after the cards, since later siblings are drawn on top.
 */
const RegulatorView = ({ screen }: Props) => (
  <Page testID="regulator">
    <RingCard screen={screen} />
    <Card style={styles.modes}>
      <PanelView panel={screen.panel} isOffline={screen.state.zaiXian === false} />
    </Card>
    <AlarmCard screen={screen} />
    <Chart history={screen.history} />
    <BusyCover busy={screen.busy} />
    <OffsetDialog screen={screen} />
    <PanelDialogs panel={screen.panel} />
    <KeypadView keypad={screen.keypad} />
  </Page>
);

const styles = StyleSheet.create({
  modes: { paddingTop: space },
  chips: { alignItems: 'center', paddingTop: 2, paddingBottom: 8 },
});

/**
 * Ties the class that holds the state to the view that draws it.
 */
export default asScreen(IndexWenDuZDLK8, RegulatorView);
