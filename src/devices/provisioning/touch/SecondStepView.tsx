/** Draws the step after the Wi-Fi form, or its success. */
import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { LoadingOverlay } from '../../kit/link/BusyOverlayView';
import { PhoneSettingsDialog } from '../../kit/phone/PhoneSettingsDialog';
import { touchMode } from '../params';
import { AddedPage } from '../registration/AddedPage';
import { NamingForm, NamingHeader } from '../registration/NamingForm';
import { SecondStep } from './SecondStep';

const SecondStepView = ({ screen, screen: { result, navigation } }: { screen: SecondStep }) => (
  <>
    {result.lianJieWanCheng ? (
      <AddedPage
        text={result.chengGongMsg}
        onAnother={() => screen.addAnother()}
        onHome={() => navigation.popToTop()}
      />
    ) : (
      <NamingForm naming={screen.naming} showsLimit button={t('SC1000110')} onStart={() => void screen.start()}>
        <NamingHeader explainsLight={screen.params.tianJiaSheBeiModel === touchMode} />
      </NamingForm>
    )}
    <LoadingOverlay visible={screen.state.isLianJieZhong} text={t('SC1000115')} />
    <PhoneSettingsDialog prompt={screen.question} />
  </>
);

export default createScreen(SecondStep, SecondStepView);
