/** The card for the manual mode of a thermostat, in which the user and timers switch the relay. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t, type TextKey } from '../../../shell/i18n';
import { Card, Row } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { RelayButton } from '../../kit/page/RelayButton';
import type { Calibration } from '../controls/Calibration';
import type { ThermostatInching } from '../controls/ThermostatInching';
import type { Timers } from '../controls/Timers';
import { labelText } from '../link/models';
import { CalibrateButton, ModeHeader, Reading } from './Reading';
import { RelayTiles } from './timerTiles';
import type { PanelProps } from './ValueRow';

const powerOnTexts: TextKey[] = ['INDEXWENDU01关闭', 'INDEXWENDU01打开', 'INDEXWENDU01保持'];

interface ManualPanelProps extends Pick<PanelProps, 'link' | 'switches'> {
  calibration: Calibration;
  inching: ThermostatInching;
  timers: Timers;
}

export const ManualPanel = observer(({ link, switches, calibration, inching, timers }: ManualPanelProps) => {
  const { status, flags } = link.state;
  const powerOnText = status && powerOnTexts[status.powerOnState];
  return (
    <Card>
      <ModeHeader link={link} mode="M" switches={switches} />
      {flags.isShouDong ? null : (
        <Row
          label={t('SC1000244')}
          value={powerOnText ? t(powerOnText) : ''}
          onPress={() => (switches.state.selectShangDianVisable = true)}
          testID="power-on"
        />
      )}
      <View style={styles.middle}>
        <RelayButton on={switches.isOn('relay')} onPress={() => switches.toggleRelay()} />
        <View style={styles.reading}>
          <Reading link={link} />
          <View style={styles.below}>
            <Text style={styles.caption}>{labelText(link.rules.readingTitle)}</Text>
            <CalibrateButton calibration={calibration} />
          </View>
        </View>
      </View>
      <RelayTiles timers={timers} inching={inching} />
    </Card>
  );
});

const styles = StyleSheet.create({
  middle: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-around' },
  reading: { minWidth: 136, maxWidth: '100%', alignItems: 'center', gap: 2, paddingBottom: 24 },
  below: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  caption: { fontSize: font.small, color: colors.quiet },
});
