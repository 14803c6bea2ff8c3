/** A generator's page: power and start, the waves, the modes, and the panels of the current one. */
import { StyleSheet, View } from 'react-native';

import { asScreens } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { Card, Page } from '../../../widgets/Page';
import { Segments } from '../../../widgets/entry/Segments';
import { KeypadView } from '../../kit/entry/KeypadView';
import { dual, single } from '../kinds';
import { Waiting } from '../../kit/page/Waiting';
import { Generator } from './Generator';
import { MotorPanel } from './MotorPanel';
import { PanelView } from './PanelView';
import { WaveBlock } from './WaveBlock';

export function GeneratorView({ screen }: { screen: Generator }) {
  if (!screen.isLoaded) return <Waiting />;
  const { workMode } = screen.sheBeiData;
  const tabs = screen.modes.map(({ label }, value) => ({ label: t(label), value, testID: `mode-${value}` }));
  return (
    <Page testID="generator">
      <MotorPanel screen={screen} />
      <WaveBlock screen={screen} />
      <View style={styles.modes}>
        <Card style={styles.tabs}>
          <Segments
            label={t('INDEXWENDU01模式')}
            choices={tabs}
            marked={workMode}
            onChoice={mode => screen.handleChangeMode(mode)}
          />
        </Card>
        {screen.modes[workMode]?.lines.map(panels => (
          <View key={`${workMode} ${panels[0]!.values.join()}`} style={styles.line}>
            {panels.map(panel => (
              <PanelView key={panel.channel} screen={screen} panel={panel} narrow={panels.length > 1} />
            ))}
          </View>
        ))}
      </View>
      <KeypadView keypad={screen.keypad} />
    </Page>
  );
}

export default asScreens(Generator, GeneratorView, { dual, single });

const styles = StyleSheet.create({
  modes: { gap: 8 },
  tabs: { paddingHorizontal: 6, paddingVertical: 6 },
  line: { flexDirection: 'row', gap: 8 },
});
