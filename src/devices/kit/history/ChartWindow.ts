/** What a history's card shows: the series, the window that the slider lays over it, and cutting and restoring. */
import { action } from 'mobx';

import { observableState } from '../../../navigation/Screen';
import { emptySeries, type IndexRange, sliceSeries, type Series } from '../../../widgets/charts/series';

/** The slider's upper bound; an empty series still has a track. */
export const maxSliderValue = ({ labels }: Series): number => (labels.length ? labels.length - 1 : 1);

export interface ChartWindowOptions {
  /** The sample under the right handle is no part of the window. */
  excludesRightEnd?: true;
}

export class ChartWindow {
  readonly state = observableState({
    /** What the phone holds is being read, and what the cloud holds. The slider is hidden meanwhile. */
    loadLocalData: false,
    loadCloudData: false,
    /** What the chart draws. */
    chart: emptySeries,
    /** What the slider works on. */
    riZhiData: emptySeries,
    logMultiSliderValue: [0, 1] as IndexRange,
  });
  /** What "restore" brings back. */
  riZhiDataInit = emptySeries;

  constructor(private readonly options: ChartWindowOptions = {}) {}

  private get selectedSeries(): Series {
    const [left, right] = this.state.logMultiSliderValue;
    return sliceSeries(this.state.riZhiData, [left, this.options.excludesRightEnd ? right - 1 : right]);
  }

  /** A new whole series for the slider. The chart stays as it is. */
  setFullSeries(series: Series): void {
    this.riZhiDataInit = series;
    this.resetSlider(series);
  }

  setChartOption(series: Series): void {
    this.state.chart = series;
  }

  readonly selectRange = action((window: IndexRange) => {
    this.state.logMultiSliderValue = window;
    this.setChartOption(this.selectedSeries);
  });

  /** The chart shows that part already. */
  readonly cropToSelection = () => this.resetSlider(this.selectedSeries);

  readonly restore = action(() => {
    this.resetSlider(this.riZhiDataInit);
    this.setChartOption(this.riZhiDataInit);
  });

  private readonly resetSlider = action((series: Series) => {
    this.state.riZhiData = series;
    this.state.logMultiSliderValue = [0, maxSliderValue(series)];
  });
}
