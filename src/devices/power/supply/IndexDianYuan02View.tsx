/** The page of a second-generation supply: its panel, and for one with a clock display the way to that clock. */
import { asScreen } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { FloatingButton } from '../../../widgets/buttons/FloatingButton';
import { Page } from '../../../widgets/Page';
import { KeypadView } from '../../kit/entry/KeypadView';
import { IndexDianYuan02 } from './IndexDianYuan02';
import { SupplyPanel } from './SupplyPanel';

const IndexDianYuan02View = ({ screen }: { screen: IndexDianYuan02 }) => (
  <>
    <Page testID="supply">
      <SupplyPanel screen={screen} />
    </Page>
    {screen.hasWeather ? (
      <FloatingButton icon="weather" label={t('WEATHER实时天气')} onPress={() => screen.openWeather()} />
    ) : null}
    <KeypadView keypad={screen.keypad} />
  </>
);

export default asScreen(IndexDianYuan02, IndexDianYuan02View);
