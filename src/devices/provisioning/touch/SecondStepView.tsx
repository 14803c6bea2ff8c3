/** Draws the step after the Wi-Fi form, or its success. */
import { asScreen } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { Cover } from '../../kit/line/BusyCover';
import { SettingsDialog } from '../../kit/phone/SettingsDialog';
import { touchMode } from '../params';
import { Added } from '../registration/Added';
import { NamingForm, NamingHead } from '../registration/NamingForm';
import { SecondStep } from './SecondStep';

const SecondStepView = ({ screen, screen: { result, place } }: { screen: SecondStep }) => (
  <>
    {result.lianJieWanCheng ? (
      <Added text={result.chengGongMsg} onAnother={() => screen.addAnother()} onHome={() => place.popToTop()} />
    ) : (
      <NamingForm naming={screen.naming} tellsLimit button={t('SC1000110')} onStart={() => void screen.start()}>
        <NamingHead explains={screen.params.tianJiaSheBeiModel === touchMode} />
      </NamingForm>
    )}
    <Cover visible={screen.state.isLianJieZhong} text={t('SC1000115')} />
    <SettingsDialog question={screen.question} />
  </>
);

export default asScreen(SecondStep, SecondStepView);
