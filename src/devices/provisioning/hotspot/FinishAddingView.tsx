/** Asks the user to connect the phone to the internet and then finish adding the device. */
import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Instruction } from '../../../widgets/Instruction';
import { Page } from '../../../widgets/Page';
import { FinishAdding } from './FinishAdding';

const FinishAddingView = ({ screen }: { screen: FinishAdding }) => (
  <Page footer={<Button text={t('SC1000186')} onPress={() => screen.saveSheBei()} />}>
    <Instruction icon="wifi" text={t('SC1000183')} />
  </Page>
);

export default createScreen(FinishAdding, FinishAddingView);
