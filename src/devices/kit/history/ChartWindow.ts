/** The data of a history chart: the full series, and the part of it that the user selects with a range slider. */
import { action } from 'mobx';

import { observableState } from '../../../navigation/Screen';
import { emptySeries, type IndexRange, sliceSeries, type Series } from '../../../widgets/charts/series';

/** The highest position of the range slider. It is 1 for an empty series, because a slider needs a range. */
export const maxSliderValue = ({ labels }: Series): number => (labels.length ? labels.length - 1 : 1);

export interface ChartWindowOptions {
  /** Set if the sample under the slider's right handle isn't part of the selection. */
  excludesRightEnd?: true;
}

export class ChartWindow {
  readonly state = observableState({
    /** Whether samples are being read from the phone's storage. */
    loadLocalData: false,
    /** Whether samples are being loaded from the cloud. */
    loadCloudData: false,
    /** The series that the chart draws. */
    chart: emptySeries,
    /** The log data that the range slider covers: all samples, or those that remain after cropping. */
    riZhiData: emptySeries,
    /** The positions of the slider's two handles in `riZhiData`. */
    logMultiSliderValue: [0, 1] as IndexRange,
  });
  /** The full series, which `restoreFullSeries` brings back. */
  riZhiDataInit = emptySeries;

  constructor(private readonly options: ChartWindowOptions = {}) {}

  private get selectedSeries(): Series {
    const [left, right] = this.state.logMultiSliderValue;
    return sliceSeries(this.state.riZhiData, [left, this.options.excludesRightEnd ? right - 1 : right]);
  }

  /** Replaces the full series and resets the slider. The chart changes only with `setChartOption`. */
  setFullSeries(series: Series): void {
    this.riZhiDataInit = series;
    this.resetSlider(series);
  }

  /** Sets the series that the chart draws. */
  setChartOption(series: Series): void {
    this.state.chart = series;
  }

  readonly selectRange = action((window: IndexRange) => {
    this.state.logMultiSliderValue = window;
    this.setChartOption(this.selectedSeries);
  });

  /** Limits the slider to the selected samples. The chart doesn't change, because `selectRange` has already drawn them. */
  readonly cropToSelection = () => this.resetSlider(this.selectedSeries);

  readonly restoreFullSeries = action(() => {
    this.resetSlider(this.riZhiDataInit);
    this.setChartOption(this.riZhiDataInit);
  });

  private readonly resetSlider = action((series: Series) => {
    this.state.riZhiData = series;
    this.state.logMultiSliderValue = [0, maxSliderValue(series)];
  });
}
