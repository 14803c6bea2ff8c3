/** The dialogs of the thermostats' pages. A tap beside one closes it and sends nothing. */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { OffsetDialog } from '../../kit/entry/OffsetDialog';
import { PowerOnDialog } from '../../kit/entry/PowerOnDialog';
import { BaudRateDialog } from '../../kit/settings/BaudRateDialog';
import type { Calibration } from '../controls/Calibration';
import type { Switches } from '../controls/Switches';
import type { ThermostatLine } from '../line/ThermostatLine';

export const CalibrationDialog = observer(({ calibration }: { calibration: Calibration }) => (
  <OffsetDialog
    visible={calibration.state.isShowJiaoZheng}
    title={t('SC1000253')}
    unit={calibration.unit}
    limit={calibration.limit}
    value={calibration.jiaoZhengWenDu}
    wrong={calibration.jiaoZhengWenDuError}
    onChangeText={text => calibration.type(text)}
    onConfirm={() => calibration.confirm()}
    onClose={() => calibration.close()}
  />
));

export const StopQuestion = observer(({ switches }: { switches: Switches }) => (
  <CustomModal
    visible={switches.state.askedToStop !== undefined}
    title={t('SC1000318')}
    buttonAlone={t('SC1000139')}
    onConfirm={() => switches.confirmStop()}
    onOutside={() => (switches.state.askedToStop = undefined)}
  >
    {t(switches.state.askedToStop ? 'INDEXWENDU01开启急停后' : 'INDEXWENDU01关闭急停后')}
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
