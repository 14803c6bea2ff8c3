/** The page of a first-generation supply: its panel, while it is online. */
import { asScreen } from '../../../navigation/asScreen';
import { Page } from '../../../widgets/Page';
import { KeypadView } from '../../kit/entry/KeypadView';
import { WhileOnline } from '../../kit/page/OfflineView';
import { IndexDianYuan } from './IndexDianYuan';
import { SupplyPanel } from './SupplyPanel';

const IndexDianYuanView = ({ screen }: { screen: IndexDianYuan }) => (
  <>
    <Page testID="supply">
      <WhileOnline online={screen.presence.zaiXian}>
        <SupplyPanel screen={screen} />
      </WhileOnline>
    </Page>
    <KeypadView keypad={screen.keypad} />
  </>
);

export default asScreen(IndexDianYuan, IndexDianYuanView);
