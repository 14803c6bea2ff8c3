/** Shows the form for the new device's name and category, then the progress of the setup. */
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { t, type TextKey } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Card, Page } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { NamingForm, NamingHeader } from '../registration/NamingForm';
import { BluetoothSetup } from './BluetoothSetup';

function BluetoothSetupView({ screen }: { screen: BluetoothSetup }) {
  const { chengGongMsg, kaiShiLianJie, lianJieWanCheng, countdown } = screen.state;
  const lastLine = chengGongMsg.at(-1);
  if (!kaiShiLianJie)
    return (
      <NamingForm
        naming={screen.naming}
        button={t('SC1000110')}
        onStart={() => screen.start()}
        aboveButton={lastLine ? <ProgressLine line={lastLine} /> : null}
      >
        <NamingHeader explainsLight />
      </NamingForm>
    );
  const homeButton = <Button text={t('SHEBEILIANJIEDIERBU返回首页')} onPress={() => screen.navigation.popToTop()} />;
  return (
    <Page footer={lianJieWanCheng ? homeButton : null}>
      {lianJieWanCheng ? null : <ViewWait countdown={countdown} />}
      <Card style={styles.lines}>
        {chengGongMsg.map(line => (
          <ProgressLine key={line} line={line} />
        ))}
      </Card>
    </Page>
  );
}

export default createScreen(BluetoothSetup, BluetoothSetupView);

/** The countdown while the app waits for the device. */
const ViewWait = ({ countdown }: { countdown: number }) => (
  <Card style={styles.wait}>
    <ActivityIndicator size={56} color={colors.accent} />
    <Text role="timer" style={styles.seconds}>
      {countdown > 0 ? `${countdown}s` : ''}
    </Text>
  </Card>
);

/** Each text ends with "-" and a letter: R for running, S for succeeded, F for failed. */
function ProgressLine({ line }: { line: TextKey }) {
  const text = t(line);
  const separatorIndex = text.lastIndexOf('-');
  const state = text.slice(separatorIndex + 1);
  const hasSucceeded = state === 'S';
  return (
    <View role="status" style={styles.line} testID={`progress-${state}`}>
      <Text style={styles.lineText}>{text.slice(0, separatorIndex)}</Text>
      {state === 'R' ? null : (
        <View role="img" aria-label={t(hasSucceeded ? 'SHUZIJIANPANDONE' : 'SC1000351')}>
          <Icon name={hasSucceeded ? 'check' : 'close'} color={hasSucceeded ? colors.good : colors.bad} />
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  wait: { alignItems: 'center', gap: 12, paddingTop: 40, paddingBottom: 20 },
  seconds: { height: 32, fontSize: font.large, fontWeight: '600', fontVariant: ['tabular-nums'] },
  lines: { paddingVertical: 12, gap: 8 },
  line: { minHeight: 36, flexDirection: 'row', alignItems: 'center', gap: 8, paddingHorizontal: 4 },
  lineText: { flex: 1, lineHeight: 21 },
});
