/** The page of a second-generation supply: its panel, and for one with a clock display the way to that clock. */
import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { FloatingButton } from '../../../widgets/buttons/FloatingButton';
import { usePageSize } from '../../../widgets/usePageSize';
import { Page } from '../../../widgets/Page';
import { KeypadView } from '../../kit/entry/KeypadView';
import { SecondGenerationSupply } from './SecondGenerationSupply';
import { SupplyPanel } from './SupplyPanel';

function IndexDianYuan02View({ screen }: { screen: SecondGenerationSupply }) {
  // Between power and set current, where it covers no number. The chart above them grows with the page.
  const initialY = 0.4 * usePageSize().width + 187;
  return (
    <>
      <Page testID="supply">
        <SupplyPanel screen={screen} />
      </Page>
      {screen.hasWeather ? (
        <FloatingButton
          icon="weather"
          label={t('WEATHER实时天气')}
          initialY={initialY}
          onPress={() => screen.openWeather()}
        />
      ) : null}
      <KeypadView keypad={screen.keypad} />
    </>
  );
}

export default createScreen(SecondGenerationSupply, IndexDianYuan02View);
