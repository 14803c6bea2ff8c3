/** The dialogs of the thermostats' pages. A tap beside one closes it and sends nothing. */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { InchingDialog } from '../../kit/entry/InchingDialog';
import { OffsetDialog } from '../../kit/entry/OffsetDialog';
import { PowerOnDialog } from '../../kit/entry/PowerOnDialog';
import { BaudRateDialog } from '../../kit/settings/BaudRateDialog';
import type { Calibration } from '../controls/Calibration';
import type { Switches } from '../controls/Switches';
import type { ThermostatInching, TimeField } from '../controls/ThermostatInching';
import type { ThermostatLine } from '../line/ThermostatLine';

export const CalibrationDialog = observer(({ calibration }: { calibration: Calibration }) => {
  const { state, unit, limit } = calibration;
  return (
    <OffsetDialog
      visible={state.isShowJiaoZheng}
      title={t('SC1000253')}
      {...{ unit, limit }}
      value={state.jiaoZhengWenDu}
      wrong={calibration.jiaoZhengWenDuError}
      onChangeText={text => calibration.type(text)}
      onConfirm={() => calibration.confirm()}
      onClose={() => (state.isShowJiaoZheng = false)}
    />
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
  <PowerOnDialog
    visible={switches.state.selectShangDianVisable}
    onChoice={state => switches.setPowerOn(`${state}`)}
    onClose={() => (switches.state.selectShangDianVisable = false)}
  />
));

export const BaudRatePicker = observer(({ line, switches }: { line: ThermostatLine; switches: Switches }) => (
  <BaudRateDialog
    visible={switches.state.selectBoTeLvVisable}
    rate={line.state.status?.baudRate}
    onChoice={rate => switches.setBaudRate(String(rate))}
    onClose={() => (switches.state.selectBoTeLvVisable = false)}
  />
));
