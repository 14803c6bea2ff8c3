/** What can be tapped on a tile beside the tile itself. */
import { StyleSheet } from 'react-native';

import { Pulse } from '../../../platform/display/Pulse';
import { t } from '../../../shell/i18n';
import { Picture } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font, tones } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { Control } from './tiles';

interface ControlProps {
  control: Control;
  name: string;
  press: () => void;
  testID: string;
}

export function TileControl({ control, name, press, testID }: ControlProps) {
  if (control.kind === 'run') {
    const [picture, label, ground, color] = runLooks[control.is ?? 0]!;
    return (
      <Touch
        label={`${t(label)} ${name}`}
        onPress={press}
        testID={testID}
        reach={8}
        style={[styles.round, styles.run, { backgroundColor: ground }]}
      >
        <Picture name={picture} size={28} color={color} />
      </Touch>
    );
  }
  const on = control.is === 1;
  if (control.kind === 'switch')
    return (
      <Touch
        role="switch"
        on={on}
        label={`${t('SHOUSHI开关')} ${name}`}
        onPress={press}
        testID={testID}
        reach={8}
        style={[styles.round, on && styles.roundOn]}
      >
        <Picture name="power" size={26} color={on ? colors.card : colors.quiet} />
      </Touch>
    );
  if (control.kind === 'emergencyStop')
    return (
      <Touch
        label={`${t('INDEXWENDU01急停关闭')} ${name}`}
        onPress={press}
        testID={testID}
        reach={8}
        style={[styles.round, styles.roundStopped]}
      >
        <Pulse>
          <Picture name="emergencyStop" size={30} color={colors.bad} />
        </Pulse>
      </Touch>
    );
  const { backgroundColor: ground, color: text } = tones[control.tone];
  return (
    <Touch
      label={`${control.lines.join(' ')} ${name}`}
      onPress={press}
      testID={testID}
      reach={8}
      style={[styles.output, { backgroundColor: ground }]}
    >
      {control.lines.map(line => (
        <Text key={line} style={[styles.outputText, { color: text }]}>
          {line}
        </Text>
      ))}
    </Touch>
  );
}

/** The picture shows what is, the label says what a tap does. */
const runLooks = [
  ['power', 'SHEBEICAOZUO开机', colors.page, colors.quiet],
  ['stop', '启动', '#ffe9d1', colors.accentGround],
  ['play', '停止', '#d7eedf', colors.good],
] as const;

const center = { alignItems: 'center', justifyContent: 'center' } as const;
const styles = StyleSheet.create({
  round: { width: 50, height: 50, borderRadius: 25, backgroundColor: colors.page, ...center },
  roundOn: { backgroundColor: colors.accent },
  roundStopped: { backgroundColor: colors.badSoft },
  run: { borderRadius: 15 },
  output: { width: 52, height: 52, borderRadius: 14, ...center },
  outputText: { fontSize: font.small, lineHeight: 17, fontWeight: '700' },
});
