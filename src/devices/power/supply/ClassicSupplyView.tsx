/** The screen of a first-generation supply. It shows the panel only while the supply is online. */
import { createScreen } from '../../../navigation/createScreen';
import { Page } from '../../../widgets/Page';
import { KeypadView } from '../../kit/entry/KeypadView';
import { WhileOnline } from '../../kit/page/OfflineView';
import { ClassicSupply } from './ClassicSupply';
import { SupplyPanel } from './SupplyPanel';

const ClassicSupplyView = ({ screen }: { screen: ClassicSupply }) => (
  <>
    <Page testID="supply">
      <WhileOnline isOnline={screen.onlineState.zaiXian}>
        <SupplyPanel screen={screen} />
      </WhileOnline>
    </Page>
    <KeypadView keypad={screen.keypad} />
  </>
);

export default createScreen(ClassicSupply, ClassicSupplyView);
