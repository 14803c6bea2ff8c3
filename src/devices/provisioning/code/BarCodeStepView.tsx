/** Draws the camera, then the form, then the success. */
import { asScreen } from '../../../navigation/asScreen';
import { chinese, t } from '../../../shell/i18n';
import { Added } from '../registration/Added';
import { NamingForm } from '../registration/NamingForm';
import { BarCodeStep } from './BarCodeStep';
import { Viewfinder } from './Viewfinder';

const BarCodeStepView = ({ screen, screen: { result, place } }: { screen: BarCodeStep }) =>
  screen.state.showCamera ? (
    <Viewfinder torch={false} hint={t('将二维码放入框内')} onCode={code => screen.onBarCodeRead(code)} />
  ) : result.lianJieWanCheng ? (
    <Added text={result.chengGongMsg} onAnother={() => screen.addAnother()} onHome={() => place.popToTop()} />
  ) : (
    // oxlint-disable-next-line jsx-a11y/no-autofocus -- the name is all that is left to do
    <NamingForm
      naming={screen.naming}
      tellsLimit
      autoFocus
      button={chinese('确认添加设备')}
      onStart={() => screen.confirm()}
    />
  );

export default asScreen(BarCodeStep, BarCodeStepView);
