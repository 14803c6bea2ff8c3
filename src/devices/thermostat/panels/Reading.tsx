/**
 * Parts that the cards for automatic and manual mode share: the header with the choice of the mode, and the reading.
 */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { CardHeader } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { SegmentedControl } from '../../../widgets/entry/SegmentedControl';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { BigReading, CalibrateIconButton } from '../../kit/page/BigReading';
import { roundDecimal } from '../../kit/readings/decimals';
import type { Calibration } from '../controls/Calibration';
import type { Switches } from '../controls/Switches';
import { labelText } from '../link/models';
import type { ThermostatLink } from '../link/ThermostatLink';

export const ProductLabel = ({ text }: { text: string | undefined }) =>
  text ? <Text style={styles.label}>{text}</Text> : null;

export const ModeHeader = observer(
  ({ link, mode, switches }: { link: ThermostatLink; mode: 'A' | 'M'; switches: Switches }) => (
    <CardHeader title={labelText(link.rules.panelTitles[mode])}>
      {link.rules.hasModes ? (
        <SegmentedControl<'A' | 'M'>
          small
          label={labelText(link.rules.panelTitles[mode])}
          choices={[
            { label: t('WENDU自动'), value: 'A' },
            { label: t('WENDU手动'), value: 'M' },
          ]}
          selected={mode}
          onChoice={choice => switches.setMode(choice)}
        />
      ) : null}
    </CardHeader>
  ),
);

export const Reading = observer(({ link, small }: { link: ThermostatLink; small?: boolean }) =>
  link.readingFault ? (
    <View style={styles.fault} testID="reading">
      <Icon name="warning" size={22} color={colors.accent} />
      <Text style={styles.faultText}>{t(link.readingFault)}</Text>
    </View>
  ) : (
    <BigReading value={roundDecimal(link.reading, link.rules.decimals)} unit={link.unitSign} small={small} />
  ),
);

export const CalibrateButton = ({ calibration }: { calibration: Calibration }) => (
  <CalibrateIconButton label={t('SC1000253')} onPress={() => calibration.open()} />
);

const styles = StyleSheet.create({
  label: { textAlign: 'center', color: colors.quiet, marginVertical: -4 },
  fault: { flexShrink: 1, minHeight: 46, flexDirection: 'row', alignItems: 'center', gap: 6 },
  faultText: { flexShrink: 1, fontSize: font.text, fontWeight: '600', color: colors.accentDeep },
});
