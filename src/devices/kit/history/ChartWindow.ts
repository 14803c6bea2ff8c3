/** What a history's card shows: the series, the window that the slider lays over it, and cutting and restoring. */
import { action } from 'mobx';

import { watched } from '../../../navigation/Screen';
import { noSeries, type Pair, partOf, type Series } from '../../../widgets/charts/series';

/** The slider's upper bound; an empty series still has a track. */
export const lastIndexOf = ({ labels }: Series): number => (labels.length ? labels.length - 1 : 1);

export interface WindowRules {
  /** The sample under the right handle is no part of the window. */
  withoutRightEnd?: true;
}

export class ChartWindow {
  readonly state = watched({
    /** What the phone holds is being read, and what the cloud holds. The slider is hidden meanwhile. */
    loadLocalData: false,
    loadCloudData: false,
    /** What the chart draws. */
    chart: noSeries,
    /** What the slider works on. */
    riZhiData: noSeries,
    logMultiSliderValue: [0, 1] as Pair,
  });
  /** What "restore" brings back. */
  riZhiDataInit = noSeries;

  constructor(private readonly rules: WindowRules = {}) {}

  private get chosen(): Series {
    const [left, right] = this.state.logMultiSliderValue;
    return partOf(this.state.riZhiData, [left, this.rules.withoutRightEnd ? right - 1 : right]);
  }

  /** A new whole series for the slider. The chart stays as it is. */
  replace(series: Series): void {
    this.riZhiDataInit = series;
    this.spread(series);
  }

  setChartOption(series: Series): void {
    this.state.chart = series;
  }

  readonly slide = action((window: Pair) => {
    this.state.logMultiSliderValue = window;
    this.setChartOption(this.chosen);
  });

  /** The chart shows that part already. */
  readonly cut = () => this.spread(this.chosen);

  readonly restore = action(() => {
    this.spread(this.riZhiDataInit);
    this.setChartOption(this.riZhiDataInit);
  });

  private readonly spread = action((series: Series) => {
    this.state.riZhiData = series;
    this.state.logMultiSliderValue = [0, lastIndexOf(series)];
  });
}
