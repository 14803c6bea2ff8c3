/** The page of a first-generation supply: its panel, while it is online. */
import { asScreen } from '../../../navigation/asScreen';
import { Page } from '../../../widgets/Page';
import { KeypadView } from '../../kit/entry/KeypadView';
import { OfflineView } from '../../kit/page/OfflineView';
import { IndexDianYuan } from './IndexDianYuan';
import { SupplyPanel } from './SupplyPanel';

const IndexDianYuanView = ({ screen }: { screen: IndexDianYuan }) => {
  const { zaiXian } = screen.presence;
  return (
    <>
      <Page testID="supply">
        {zaiXian ? <SupplyPanel screen={screen} /> : <OfflineView isTold={zaiXian !== undefined} />}
      </Page>
      <KeypadView keypad={screen.keypad} />
    </>
  );
};

export default asScreen(IndexDianYuan, IndexDianYuanView);
