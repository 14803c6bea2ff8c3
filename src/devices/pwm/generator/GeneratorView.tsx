/** The main screen of a generator: power switch, waves, work modes, and the panels of the selected mode. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Card, Page } from '../../../widgets/Page';
import { SegmentedControl } from '../../../widgets/entry/SegmentedControl';
import { KeypadView } from '../../kit/entry/KeypadView';
import { dual, single } from '../generatorKinds';
import { WhileOnline } from '../../kit/page/OfflineView';
import { WaitingForDevice } from '../../kit/page/WaitingForDevice';
import { Generator } from './Generator';
import { PowerPanel } from './PowerPanel';
import { PanelView } from './PanelView';
import { WaveDisplay } from './WaveDisplay';

/**
 * Reads `isLoaded` and the online state directly, so it has to run inside an observer to follow
 * them. An `isOnline` that is not yet known counts as waiting. Once it is `false`, the page
 * appears even if no report has come, so that `WhileOnline` can say that the device is offline.
 */
export function GeneratorView({ screen }: { screen: Generator }) {
  const { isOnline } = screen.link;
  if (!screen.isLoaded && isOnline !== false) return <WaitingForDevice />;
  return (
    <Page testID="generator">
      <WhileOnline isOnline={isOnline}>
        <Controls screen={screen} />
      </WhileOnline>
      <KeypadView keypad={screen.keypad} />
    </Page>
  );
}

/**
 * The work mode is an index into `screen.modes`: tab 0 selects mode 0, and the same number picks
 * the rows below. A mode without an entry gives no rows instead of an error. Each row's key
 * contains the mode, so a change of mode mounts new panels and a slider keeps no state from the
 * previous mode.
 */
const Controls = observer(({ screen }: { screen: Generator }) => {
  const { workMode } = screen.sheBeiData;
  const tabs = screen.modes.map(({ label }, value) => ({ label: t(label), value, testID: `mode-${value}` }));
  return (
    <>
      <PowerPanel screen={screen} />
      <WaveDisplay screen={screen} />
      <View style={styles.modes}>
        <Card style={styles.tabs}>
          <SegmentedControl
            label={t('INDEXWENDU01模式')}
            choices={tabs}
            selected={workMode}
            onChoice={mode => screen.handleChangeMode(mode)}
          />
        </Card>
        {screen.modes[workMode]?.rows.map(panels => (
          <View key={`${workMode} ${panels[0]!.values.join()}`} style={styles.line}>
            {panels.map(panel => (
              <PanelView key={panel.channel} screen={screen} panel={panel} narrow={panels.length > 1} />
            ))}
          </View>
        ))}
      </View>
    </>
  );
});

/**
 * Both kinds share one screen class and one view. They differ only in the kind given here.
 */
export default createScreenVariants(Generator, GeneratorView, { dual, single });

const styles = StyleSheet.create({
  modes: { gap: 8 },
  tabs: { paddingHorizontal: 6, paddingVertical: 6 },
  line: { flexDirection: 'row', gap: 8 },
});
