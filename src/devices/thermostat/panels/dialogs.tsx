/** The dialogs on the screens of thermostats. A tap outside a dialog closes it without sending anything. */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { OffsetDialog } from '../../kit/entry/OffsetDialog';
import { PowerOnDialog } from '../../kit/entry/PowerOnDialog';
import { BaudRateDialog } from '../../kit/settings/BaudRateDialog';
import type { Calibration } from '../controls/Calibration';
import type { Switches } from '../controls/Switches';
import type { ThermostatLink } from '../link/ThermostatLink';

export const CalibrationDialog = observer(({ calibration }: { calibration: Calibration }) => (
  <OffsetDialog
    visible={calibration.state.isShowJiaoZheng}
    title={t('SC1000253')}
    unit={calibration.unit}
    limit={calibration.maxOffset}
    value={calibration.jiaoZhengWenDu}
    isInvalid={calibration.jiaoZhengWenDuError}
    onChangeText={text => calibration.changeText(text)}
    onConfirm={() => calibration.confirm()}
    onClose={() => calibration.close()}
  />
));

export const EmergencyStopDialog = observer(({ switches }: { switches: Switches }) => (
  <CustomModal
    visible={switches.state.pendingStop !== undefined}
    title={t('SC1000318')}
    buttonAlone={t('SC1000139')}
    onConfirm={() => switches.confirmEmergencyStop()}
    onClose={() => (switches.state.pendingStop = undefined)}
  >
    {t(switches.state.pendingStop ? 'INDEXWENDU01开启急停后' : 'INDEXWENDU01关闭急停后')}
  </CustomModal>
));

export const PowerOnPicker = observer(({ switches }: { switches: Switches }) => (
  <PowerOnDialog
    visible={switches.state.selectShangDianVisable}
    onChoice={state => switches.setPowerOnState(`${state}`)}
    onClose={() => (switches.state.selectShangDianVisable = false)}
  />
));

export const BaudRatePicker = observer(({ link, switches }: { link: ThermostatLink; switches: Switches }) => (
  <BaudRateDialog
    visible={switches.state.selectBoTeLvVisable}
    rate={link.state.status?.baudRate}
    onChoice={rate => switches.setBaudRate(String(rate))}
    onClose={() => (switches.state.selectBoTeLvVisable = false)}
  />
));
