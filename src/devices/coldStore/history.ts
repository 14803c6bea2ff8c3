/** A cold store's temperatures of the last days, which its page and its curve screen keep in one cache. */
import { Screen } from '../../navigation/Screen';
import { StorageChartHistory } from '../kit/history/StorageChartHistory';
import type { DeviceParams } from '../record';

export const historyOf = (screen: Screen<DeviceParams>) =>
  new StorageChartHistory(screen, screen.params.shebeiValue!, { days: 3, withoutRightEnd: true });

/** The ends of the value axis. The upper one leaves room for the pin. */
export const pageAxis = (least: number, most: number) => [least, most > 0 ? most * 1.2 : most + 2] as const;
export const curveAxis = (least: number, most: number) => [least - 1, most + 2] as const;

/** The history on a screen of its own. */
export class IndexLengKuTuBiao extends Screen<DeviceParams> {
  readonly history = historyOf(this);

  protected override open() {
    void this.history.chaXunShuJu();
  }
}
