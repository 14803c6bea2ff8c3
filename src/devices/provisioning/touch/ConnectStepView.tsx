/** Shows the form for the new device's name and category, or that the device was added. */
import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { LoadingOverlay } from '../../kit/link/BusyOverlayView';
import { PhoneSettingsDialog } from '../../kit/phone/PhoneSettingsDialog';
import { touchMode } from '../params';
import { DeviceAddedPage } from '../registration/DeviceAddedPage';
import { NamingForm, NamingHeader } from '../registration/NamingForm';
import { ConnectStep } from './ConnectStep';

const ConnectStepView = ({ screen }: { screen: ConnectStep }) => (
  <>
    {screen.result.lianJieWanCheng ? (
      <DeviceAddedPage
        text={screen.result.chengGongMsg}
        onAddAnother={() => screen.addAnother()}
        onHome={() => screen.navigation.popToTop()}
      />
    ) : (
      <NamingForm naming={screen.naming} showsLimit button={t('SC1000110')} onStart={() => void screen.start()}>
        <NamingHeader explainsLight={screen.params.tianJiaSheBeiModel === touchMode} />
      </NamingForm>
    )}
    <LoadingOverlay visible={screen.state.isLianJieZhong} text={t('SC1000115')} />
    <PhoneSettingsDialog prompt={screen.phoneSettingsPrompt} />
  </>
);

export default createScreen(ConnectStep, ConnectStepView);
