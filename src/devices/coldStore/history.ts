/** A cold store's temperatures of the last days, which its page and its curve screen keep in one cache. */
import { Screen } from '../../navigation/Screen';
import { StorageChartHistory } from '../kit/history/StorageChartHistory';
import type { DeviceParams } from '../record';

export const createHistory = (screen: Screen<DeviceParams>) =>
  new StorageChartHistory(screen, screen.params.shebeiValue!, { days: 3, excludesRightEnd: true });

/** The ends of the value axis. The upper one leaves room for the pin. */
export const pageAxis = (min: number, max: number) => [min, max > 0 ? max * 1.2 : max + 2] as const;
export const curveAxis = (min: number, max: number) => [min - 1, max + 2] as const;

/** The history on a screen of its own. */
export class ColdStoreCurve extends Screen<DeviceParams> {
  readonly history = createHistory(this);

  protected override onOpen() {
    void this.history.chaXunShuJu();
  }
}
