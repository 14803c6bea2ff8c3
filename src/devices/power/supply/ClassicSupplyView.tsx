/** The page of a first-generation supply: its panel, while it is online. */
import { createScreen } from '../../../navigation/createScreen';
import { Page } from '../../../widgets/Page';
import { KeypadView } from '../../kit/entry/KeypadView';
import { WhileOnline } from '../../kit/page/OfflineView';
import { ClassicSupply } from './ClassicSupply';
import { SupplyPanel } from './SupplyPanel';

const IndexDianYuanView = ({ screen }: { screen: ClassicSupply }) => (
  <>
    <Page testID="supply">
      <WhileOnline isOnline={screen.presence.zaiXian}>
        <SupplyPanel screen={screen} />
      </WhileOnline>
    </Page>
    <KeypadView keypad={screen.keypad} />
  </>
);

export default createScreen(ClassicSupply, IndexDianYuanView);
