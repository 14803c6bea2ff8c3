/** The controls of a relay or an offline controller, for use while the device is online. */
import { observer } from 'mobx-react-lite';

import { t } from '../../shell/i18n';
import { Card } from '../../widgets/Page';
import { createLogTile, createLoopTile, createShareTiles, TileGrid, createTimerTiles } from '../kit/page/TileGrid';
import type { OfflineController } from './OfflineController';
import { PwmControls } from './PwmControls';
import { RelayButton } from '../kit/page/RelayButton';
import type { RelaySwitch } from './RelaySwitch';

export interface RelayControlsProps {
  screen: RelaySwitch | OfflineController;
  /** Whether there is a log of when the relay was switched. */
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
          ...createShareTiles(binding),
          ...createTimerTiles(schedules),
          createLoopTile(schedules),
          { icon: 'inching', label: t('SC1000170'), onPress: () => inching.open() },
          ...(hasLog ? [createLogTile(screen)] : []),
        ]}
      />
    </>
  );
});
