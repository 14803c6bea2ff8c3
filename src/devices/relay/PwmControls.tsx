/** The switch and the duty cycle of a relay's PWM output. Hidden for the products that don't have one. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../shell/i18n';
import { settings } from '../../shell/settings';
import { Slider } from '../../widgets/slider/Slider';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { compareVersions } from '../kit/firmware/firmware';
import { SwitchRow } from '../kit/page/SwitchRow';
import type { OfflineController } from './OfflineController';
import type { RelaySwitch } from './RelaySwitch';

export const PwmControls = observer(({ screen }: { screen: RelaySwitch | OfflineController }) => {
  const { device, state } = screen;
  if (device.productBusinessId !== settings.products.pwmRelayProductId) return null;
  const { zhanKongBiQiYong: on, duty } = state;
  const canSwitchOutput = compareVersions(state.guJianVersion, 'V1.1.0') > 0;
  return (
    <>
      {canSwitchOutput ? (
        <View style={styles.line}>
          <SwitchRow label="PWM:" on={on} onSwitch={isOn => screen.setZhanKongBiSwich(isOn)} last testID="pwm" />
        </View>
      ) : null}
      {on ? (
        <View style={[styles.line, styles.duty]}>
          <Text style={styles.label}>{`${t('SC1000219')}: ${duty}%`}</Text>
          <Slider
            label={t('SC1000219')}
            value={duty}
            maximumValue={100}
            onValueChange={value => (state.duty = value)}
            onSlidingComplete={value => screen.setZhanKongBi(value)}
            testID="duty"
          />
        </View>
      ) : null}
    </>
  );
});

const styles = StyleSheet.create({
  line: { borderTopWidth: 1, borderTopColor: colors.line },
  duty: { paddingVertical: 12, gap: 6 },
  label: { flex: 1, fontSize: font.text },
});
