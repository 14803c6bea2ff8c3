/** What the page of a relay or an offline controller offers while the device is online. */
import { observer } from 'mobx-react-lite';

import { t } from '../../shell/i18n';
import { Card } from '../../widgets/Page';
import { logTile, loopTile, shareTile, TileGrid, timerTiles } from '../kit/page/TileGrid';
import type { OfflineController } from './OfflineController';
import { PwmControls } from './PwmControls';
import { RelayButton } from '../kit/page/RelayButton';
import type { RelaySwitch } from './RelaySwitch';

export interface RelayControlsProps {
  screen: RelaySwitch | OfflineController;
  /** Whether the device keeps a log of its switching. */
  hasLog: boolean;
}

export const RelayControls = observer(({ screen, hasLog }: RelayControlsProps) => {
  const { state, binding, schedules, inching } = screen;
  return (
    <>
      <Card title={t('SC100081')}>
        <RelayButton on={state.kaiGuan} onPress={() => screen.kaiGuan()} />
        <PwmControls screen={screen} />
      </Card>
      <TileGrid
        tiles={[
          ...shareTile(binding),
          ...timerTiles(schedules),
          loopTile(schedules),
          { icon: 'inching', label: t('SC1000170'), onPress: () => inching.open() },
          ...(hasLog ? [logTile(screen)] : []),
        ]}
      />
    </>
  );
});
