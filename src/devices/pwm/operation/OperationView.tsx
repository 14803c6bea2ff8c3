/** The settings of a generator. Three of them have controls that the settings of other devices don't have. */
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { RadioGroup } from '../../../widgets/entry/RadioGroup';
import { DragSlider } from '../../../widgets/slider/DragSlider';
import { KeypadView } from '../../kit/entry/KeypadView';
import { SettingsPage } from '../../kit/settings/SettingsPage';
import { dual, single } from '../generatorKinds';
import { WaitingForDevice } from '../../kit/page/WaitingForDevice';
import { PwmCaoZuo } from './PwmCaoZuo';

const signalModes = ['无效', '点动', '保持'] as const;

function OperationView({ screen }: { screen: PwmCaoZuo }) {
  const { settingParam } = screen.state;
  if (!settingParam) return <WaitingForDevice />;
  const customControls = {
    SIGEMODE: (
      <RadioGroup
        label={t('外部信号模式')}
        choices={signalModes.map((key, value) => ({ label: t(key), value }))}
        value={settingParam.SIGEMODE ?? null}
        onChange={mode => screen.sheBeiSet('SIGEMODE', mode)}
        horizontal
        size={14}
        style={styles.radios}
      />
    ),
    BACKLIGHT: (
      <View style={styles.track}>
        <DragSlider
          label={t('液晶背光')}
          value={settingParam.BACKLIGHT ?? 0}
          minimumValue={1}
          maximumValue={5}
          step={1}
          onSlidingComplete={level => screen.sheBeiSet('BACKLIGHT', level)}
          testID="BACKLIGHT"
        />
      </View>
    ),
    OUTTIME: (
      <ValueBox
        label={t('输出时间限制')}
        value={settingParam.OUTTIME?.toString()}
        unit="s"
        onPress={() => screen.editOutputTime()}
        style={{ justifyContent: screen.kind.outputTimeAlignment }}
        testID="OUTTIME"
      />
    ),
  };
  return (
    <SettingsPage
      rows={screen.rows}
      customElements={customControls}
      info={screen.info}
      upgrades={screen.upgrades}
      deletable
    >
      <KeypadView keypad={screen.keypad} />
    </SettingsPage>
  );
}

export default createScreenVariants(PwmCaoZuo, OperationView, { dual, single });

const styles = StyleSheet.create({ radios: { maxWidth: '66%' }, track: { width: '50%' } });
