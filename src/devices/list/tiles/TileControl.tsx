/** The button at the right end of a tile, which switches the device. */
import { StyleSheet } from 'react-native';

import { Pulse } from '../../../platform/display/Pulse';
import { t } from '../../../shell/i18n';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font, tones } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { Control } from './tiles';

interface ControlProps {
  control: Control;
  name: string;
  onPress: () => void;
  testID: string;
}

export function TileControl({ control, name, onPress, testID }: ControlProps) {
  if (control.kind === 'run') {
    const [icon, label, background, color] = runButtonStyles[control.currentState ?? 0]!;
    return (
      <Touch
        label={`${t(label)} ${name}`}
        onPress={onPress}
        testID={testID}
        hitSlop={8}
        style={[styles.round, styles.run, { backgroundColor: background }]}
      >
        <Icon name={icon} size={28} color={color} />
      </Touch>
    );
  }
  const isOn = control.currentState === 1;
  if (control.kind === 'switch')
    return (
      <Touch
        role="switch"
        on={isOn}
        label={`${t('SHOUSHI开关')} ${name}`}
        onPress={onPress}
        testID={testID}
        hitSlop={8}
        style={[styles.round, isOn && styles.roundOn]}
      >
        <Icon name="power" size={26} color={isOn ? colors.card : colors.quiet} />
      </Touch>
    );
  if (control.kind === 'emergencyStop')
    return (
      <Touch
        label={`${t('INDEXWENDU01急停关闭')} ${name}`}
        onPress={onPress}
        testID={testID}
        hitSlop={8}
        style={[styles.round, styles.roundStopped]}
      >
        <Pulse>
          <Icon name="emergencyStop" size={30} color={colors.bad} />
        </Pulse>
      </Touch>
    );
  const { backgroundColor: background, color: textColor } = tones[control.tone];
  return (
    <Touch
      label={`${control.lines.join(' ')} ${name}`}
      onPress={onPress}
      testID={testID}
      hitSlop={8}
      style={[styles.output, { backgroundColor: background }]}
    >
      {control.lines.map(line => (
        <Text key={line} style={[styles.outputText, { color: textColor }]}>
          {line}
        </Text>
      ))}
    </Touch>
  );
}

/** By `currentState`. The icon shows the present state, and the label says what a tap does. */
const runButtonStyles = [
  ['power', 'SHEBEICAOZUO开机', colors.page, colors.quiet],
  ['stop', '启动', '#ffe9d1', colors.accentBackground],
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
