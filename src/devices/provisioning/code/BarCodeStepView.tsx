/** Shows the camera first, then the form for the name and category, then that the device was added. */
import { createScreen } from '../../../navigation/createScreen';
import { keepChinese, t } from '../../../shell/i18n';
import { DeviceAddedPage } from '../registration/DeviceAddedPage';
import { NamingForm } from '../registration/NamingForm';
import { BarCodeStep } from './BarCodeStep';
import { Viewfinder } from './Viewfinder';

/**
 * The order of the checks picks the page: the camera wins while it is on, then a finished
 * registration, and the form is what remains.
 */
function BarCodeStepView({ screen }: { screen: BarCodeStep }) {
  const { result } = screen;
  // The first code read clears showCamera, so the next render drops the viewfinder for the form.
  if (screen.state.showCamera)
    return <Viewfinder torch={false} hint={t('将二维码放入框内')} onCode={code => screen.onBarCodeRead(code)} />;
  // This has to come before the form, since showCamera stays false after the registration and the
  // form would otherwise show again.
  if (result.lianJieWanCheng)
    return (
      <DeviceAddedPage
        text={result.chengGongMsg}
        onAddAnother={() => screen.addAnother()}
        onHome={() => screen.navigation.popToTop()}
      />
    );
  return (
    <NamingForm
      naming={screen.naming}
      showsLimit
      autoFocus
      button={keepChinese('确认添加设备')}
      onStart={() => screen.registerScannedDevice()}
    />
  );
}

export default createScreen(BarCodeStep, BarCodeStepView);
