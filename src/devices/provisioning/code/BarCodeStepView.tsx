/** Draws the camera, then the form, then the success. */
import { createScreen } from '../../../navigation/createScreen';
import { keepChinese, t } from '../../../shell/i18n';
import { AddedPage } from '../registration/AddedPage';
import { NamingForm } from '../registration/NamingForm';
import { BarCodeStep } from './BarCodeStep';
import { Viewfinder } from './Viewfinder';

const BarCodeStepView = ({ screen, screen: { result, navigation } }: { screen: BarCodeStep }) =>
  screen.state.showCamera ? (
    <Viewfinder torch={false} hint={t('将二维码放入框内')} onCode={code => screen.onBarCodeRead(code)} />
  ) : result.lianJieWanCheng ? (
    <AddedPage text={result.chengGongMsg} onAnother={() => screen.addAnother()} onHome={() => navigation.popToTop()} />
  ) : (
    // oxlint-disable-next-line jsx-a11y/no-autofocus -- the name is all that is left to do
    <NamingForm
      naming={screen.naming}
      showsLimit
      autoFocus
      button={keepChinese('确认添加设备')}
      onStart={() => screen.confirm()}
    />
  );

export default createScreen(BarCodeStep, BarCodeStepView);
