/** The dialogs of the thermostats' pages. A tap beside one closes it and sends nothing. */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { t } from '../../../shell/i18n';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { ValueDialog } from '../../../widgets/overlay/valueDialogs';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { InchingDialog } from '../../kit/entry/InchingDialog';
import type { Calibration } from '../controls/Calibration';
import { baudRates } from '../../kit/settings/modbus';
import type { Switches } from '../controls/Switches';
import type { ThermostatInching, TimeField } from '../controls/ThermostatInching';

export const CalibrationDialog = observer(({ calibration }: { calibration: Calibration }) => {
  const { state, unit, limit } = calibration;
  return (
    <ValueDialog
      visible={state.isShowJiaoZheng}
      title={t('SC1000253')}
      field={{ label: t('SC1000255'), unit, value: state.jiaoZhengWenDu, onChangeText: text => calibration.type(text) }}
      warning={calibration.jiaoZhengWenDuError ? t('SC1000254') : undefined}
      onConfirm={() => calibration.confirm()}
      onClose={() => (state.isShowJiaoZheng = false)}
    >
      <Text style={styles.range}>{`[-${limit}.0~${limit}.0]`}</Text>
    </ValueDialog>
  );
});

export const KeepTimeDialog = observer(({ inching }: { inching: ThermostatInching }) => {
  const { state } = inching;
  const time = (field: TimeField, unit: string) => ({
    unit,
    value: inching.textOf(field),
    onFocus: () => inching.focus(field),
    onChange: (text: string) => inching.type(field, text),
  });
  return (
    <InchingDialog
      visible={state.isShowZiSuo}
      title={t('SC1000171')}
      note={t('SC1000172')}
      on={state.isOn}
      onSwitch={on => (state.isOn = on)}
      timeLabel={t('SC1000175')}
      times={[time('minutes', t('SC1000309')), time('seconds', t('SC1000310'))]}
      onConfirm={() => inching.jiDianQiZiSuoUpdate()}
      onClose={() => (state.isShowZiSuo = false)}
    />
  );
});

export const StopQuestion = observer(({ switches }: { switches: Switches }) => (
  <CustomModal
    visible={switches.state.jinJiZhiDongCaoZuoShow}
    title={t('SC1000318')}
    buttonAlone={t('SC1000139')}
    onConfirm={() => switches.confirmStop()}
    onOutside={() => (switches.state.jinJiZhiDongCaoZuoShow = false)}
  >
    {t(switches.isOn('stop') ? 'INDEXWENDU01关闭急停后' : 'INDEXWENDU01开启急停后')}
  </CustomModal>
));

export const PowerOnPicker = observer(({ switches }: { switches: Switches }) => (
  <ChoiceDialog<'0' | '1' | '2'>
    visible={switches.state.selectShangDianVisable}
    title={t('SC1000257')}
    choices={[
      { label: t('SC1000221'), value: '1' },
      { label: t('SC1000222'), value: '0' },
      { label: t('SC1000223'), value: '2' },
    ]}
    onChoice={state => switches.setPowerOn(state)}
    onClose={() => (switches.state.selectShangDianVisable = false)}
  />
));

export const BaudRatePicker = observer(({ switches }: { switches: Switches }) => (
  <ChoiceDialog
    visible={switches.state.selectBoTeLvVisable}
    title={t('INDEXWENDU01选择波特率')}
    titleCloses
    choices={baudRates.map(String).map(rate => ({ label: rate, value: rate }))}
    onChoice={rate => switches.setBaudRate(rate)}
    onClose={() => (switches.state.selectBoTeLvVisable = false)}
  />
));

const styles = StyleSheet.create({ range: { color: colors.quiet, fontSize: 14, textAlign: 'right' } });
