/** The temperature chart of a cold store, and a screen that shows only this chart. */
import { Screen } from '../../navigation/Screen';
import { StorageChartHistory } from '../kit/history/StorageChartHistory';
import type { DeviceParams } from '../record';

/** The history of the last three days. Both screens of a cold store use the same cache on the phone. */
export const createHistory = (screen: Screen<DeviceParams>) =>
  new StorageChartHistory(screen, screen.params.shebeiValue!, { days: 3, excludesRightEnd: true });

/** Returns both ends of the axis on the cold store's screen. The upper end leaves space for the pin at the maximum. */
export const getMainChartBounds = (min: number, max: number) => [min, max > 0 ? max * 1.2 : max + 2] as const;
/** Returns both ends of the axis on the screen that shows only the chart. */
export const getCurveChartBounds = (min: number, max: number) => [min - 1, max + 2] as const;

/** The screen that shows only the chart. */
export class ColdStoreCurve extends Screen<DeviceParams> {
  readonly history = createHistory(this);

  protected override onOpen() {
    void this.history.chaXunShuJu();
  }
}
