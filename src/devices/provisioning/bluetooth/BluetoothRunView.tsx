/** Draws the last step over Bluetooth: the form, then the three lines of its progress. */
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { t, type TextKey } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Card, Page } from '../../../widgets/Page';
import { Picture } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { NamingForm, NamingHead } from '../registration/NamingForm';
import { BluetoothRun } from './BluetoothRun';

/**
 * `kaiShiLianJie` switches between the form and the progress page. It turns true only once the
 * module has taken its network, and false again if saving fails, so the user returns to the form
 * and can start once more.
 */
function BluetoothRunView({ screen }: { screen: BluetoothRun }) {
  const { chengGongMsg, kaiShiLianJie, lianJieWanCheng, countdown } = screen.state;
  // The form shows just the newest line, such as the one for a failed step. Before the first start
  // the list is empty, this is undefined, and nothing stands above the button.
  const last = chengGongMsg.at(-1);
  if (!kaiShiLianJie)
    return (
      <NamingForm
        naming={screen.naming}
        button={t('SC1000110')}
        onStart={() => screen.start()}
        aboveButton={last ? <ProgressLine line={last} /> : null}
      >
        <NamingHead explains />
      </NamingForm>
    );
  const home = <Button text={t('SHEBEILIANJIEDIERBU返回首页')} onPress={() => screen.place.popToTop()} />;
  // The countdown gives way to the button when the wait ends, whether the module came online or
  // not. A line's text key can serve as its React key because each step replaces its own running
  // line, so no text occurs twice.
  return (
    <Page fixed={lianJieWanCheng ? home : null}>
      {lianJieWanCheng ? null : <ViewWait countdown={countdown} />}
      <Card style={styles.lines}>
        {chengGongMsg.map(line => (
          <ProgressLine key={line} line={line} />
        ))}
      </Card>
    </Page>
  );
}

export default asScreen(BluetoothRun, BluetoothRunView);

/**
 * The count is 0 until the module is saved, so the spinner first turns without a number. The fixed
 * height of `seconds` keeps the card from jumping when the number appears.
 */
const ViewWait = ({ countdown }: { countdown: number }) => (
  <Card style={styles.wait}>
    <ActivityIndicator size={56} color={colors.accent} />
    <Text role="timer" style={styles.seconds}>
      {countdown > 0 ? `${countdown}s` : ''}
    </Text>
  </Card>
);

/** Each text ends in "-" and a letter: R runs, S succeeded, F failed. */
function ProgressLine({ line }: { line: TextKey }) {
  const whole = t(line);
  // The last hyphen counts, so others may stand in the sentence: "Wi-Fi sent-S" splits into "Wi-Fi
  // sent" and "S". Every translation must keep the ending; without a hyphen the text would lose
  // its last character and be drawn as failed.
  const cut = whole.lastIndexOf('-');
  const mark = whole.slice(cut + 1);
  const done = mark === 'S';
  return (
    <View role="status" style={styles.line} testID={`progress-${mark}`}>
      <Text style={styles.words}>{whole.slice(0, cut)}</Text>
      {mark === 'R' ? null : (
        <View role="img" aria-label={t(done ? 'SHUZIJIANPANDONE' : 'SC1000351')}>
          <Picture name={done ? 'check' : 'close'} color={done ? colors.good : colors.bad} />
        </View>
      )}
    </View>
  );
}

/**
 * `words` takes the free width, which puts the marks of all lines in one column at the right and
 * lets long texts wrap.
 */
const styles = StyleSheet.create({
  wait: { alignItems: 'center', gap: 12, paddingTop: 40, paddingBottom: 20 },
  seconds: { height: 32, fontSize: font.large, fontWeight: '600', fontVariant: ['tabular-nums'] },
  lines: { paddingVertical: 12, gap: 8 },
  line: { minHeight: 36, flexDirection: 'row', alignItems: 'center', gap: 8, paddingHorizontal: 4 },
  words: { flex: 1, lineHeight: 21 },
});
