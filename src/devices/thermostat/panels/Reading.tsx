/** What both mode panels begin with: the choice of the mode, and what the sensor measures. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { CardHead } from '../../../widgets/Page';
import { Picture } from '../../../widgets/Picture';
import { Segments } from '../../../widgets/entry/Segments';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { BigReading, CalibrateMark } from '../../kit/page/BigReading';
import { rounded } from '../../kit/readings/decimals';
import type { Calibration } from '../controls/Calibration';
import type { Switches } from '../controls/Switches';
import { say } from '../line/models';
import type { ThermostatLine } from '../line/ThermostatLine';

export const ProductLabel = ({ text }: { text: string | undefined }) =>
  text ? <Text style={styles.label}>{text}</Text> : null;

export const ModeHead = observer(
  ({ line, mode, switches }: { line: ThermostatLine; mode: 'A' | 'M'; switches: Switches }) => (
    <CardHead title={say(line.rules.panelTitles[mode])}>
      {line.rules.hasModes ? (
        <Segments<'A' | 'M'>
          small
          label={say(line.rules.panelTitles[mode])}
          choices={[
            { label: t('WENDU自动'), value: 'A' },
            { label: t('WENDU手动'), value: 'M' },
          ]}
          marked={mode}
          onChoice={choice => switches.setMode(choice)}
        />
      ) : null}
    </CardHead>
  ),
);

export const Reading = observer(({ line, small }: { line: ThermostatLine; small?: boolean }) =>
  line.hasSensorFault ? (
    <View style={styles.fault} testID="reading">
      <Picture name="warning" size={22} color={colors.accent} />
      <Text style={styles.faultText}>{t('INDEXWENDU01传感器异常')}</Text>
    </View>
  ) : (
    <BigReading value={rounded(line.reading, line.rules.decimals)} unit={line.sign} small={small} />
  ),
);

export const CalibrateButton = ({ calibration }: { calibration: Calibration }) => (
  <CalibrateMark label={t('SC1000253')} onPress={() => calibration.open()} />
);

const styles = StyleSheet.create({
  label: { textAlign: 'center', color: colors.quiet, marginVertical: -4 },
  fault: { flexShrink: 1, minHeight: 46, flexDirection: 'row', alignItems: 'center', gap: 6 },
  faultText: { flexShrink: 1, fontSize: font.text, fontWeight: '600', color: colors.accentDeep },
});
