/** What can be tapped on a tile beside the tile itself. */
import { useState } from 'react';
import { StyleSheet } from 'react-native';

import { Pulse } from '../../../platform/display/Pulse';
import { t } from '../../../shell/i18n';
import { ifLost } from '../../../shell/links/early';
import { Picture } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font, tones } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { DeviceList } from '../DeviceList';
import type { Control, PwmState } from './tiles';

interface ControlProps {
  name: string;
  screen: DeviceList;
  testID: string;
}

export function TileControl({ control, name, screen, testID }: ControlProps & { control: Control }) {
  if (control.kind === 'run') return <RunButton control={control} name={name} screen={screen} testID={testID} />;
  const press = () => control.tap(screen);
  if (control.kind === 'switch')
    return (
      <Touch
        role="switch"
        on={control.on}
        label={`${t('SHOUSHI开关')} ${name}`}
        onPress={press}
        testID={testID}
        reach={8}
        style={[styles.round, control.on && styles.roundOn]}
      >
        <Picture name="power" size={26} color={control.on ? colors.card : colors.quiet} />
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

/**
 * Turns at the tap; what the generator reports counts as soon as it differs from what it reported before, or when the
 * command was lost.
 */
function RunButton({ control, name, screen, testID }: ControlProps & { control: Control & { kind: 'run' } }) {
  const { now, tap } = control;
  const [reported, setReported] = useState(now);
  const [chosen, setChosen] = useState<PwmState>();
  if (now.powered !== reported.powered || now.running !== reported.running) {
    setReported(now);
    setChosen(undefined);
  }
  const { powered, running } = chosen ?? now;
  const press = () => {
    const next: PwmState = { powered: true, running: powered && !running };
    setChosen(next);
    ifLost(
      () => setChosen(undefined),
      () => tap(screen, next),
    );
  };
  // The picture shows what is, the label says what a tap does.
  const [picture, label, ground, color] = !powered
    ? (['power', 'SHEBEICAOZUO开机', colors.page, colors.quiet] as const)
    : running
      ? (['play', '停止', '#d7eedf', colors.good] as const)
      : (['stop', '启动', '#ffe9d1', colors.accentGround] as const);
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

const center = { alignItems: 'center', justifyContent: 'center' } as const;
const styles = StyleSheet.create({
  round: { width: 50, height: 50, borderRadius: 25, backgroundColor: colors.page, ...center },
  roundOn: { backgroundColor: colors.accent },
  roundStopped: { backgroundColor: colors.badSoft },
  run: { borderRadius: 15 },
  output: { width: 52, height: 52, borderRadius: 14, ...center },
  outputText: { fontSize: font.small, lineHeight: 17, fontWeight: '700' },
});
