/**
 * The screen of a second-generation supply. Supplies with a weather display have a button that opens the screen for
 * that display.
 */
import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { FloatingButton } from '../../../widgets/buttons/FloatingButton';
import { usePageSize } from '../../../widgets/usePageSize';
import { Page } from '../../../widgets/Page';
import { KeypadView } from '../../kit/entry/KeypadView';
import { WhileOnline } from '../../kit/page/OfflineView';
import { SecondGenerationSupply } from './SecondGenerationSupply';
import { SupplyPanel } from './SupplyPanel';

function SecondGenerationSupplyView({ screen }: { screen: SecondGenerationSupply }) {
  // Places the button between the gauges and the set points, where it covers no number. The chart above them gets
  // higher on wider pages.
  const initialY = 0.4 * usePageSize().width + 187;
  return (
    <>
      <Page testID="supply">
        <WhileOnline isOnline={screen.isOnline}>
          <SupplyPanel screen={screen} />
        </WhileOnline>
      </Page>
      {screen.hasWeatherDisplay ? (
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

export default createScreen(SecondGenerationSupply, SecondGenerationSupplyView);
