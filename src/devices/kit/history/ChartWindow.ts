/** The data of a history chart: the full series, and the part of it that the user selects with a range slider. */
import { action } from 'mobx';

import { observableState } from '../../../navigation/Screen';
import { emptySeries, type IndexRange, sliceSeries, type Series } from '../../../widgets/charts/series';

/** The highest position of the range slider. It is 1 for an empty series, because a slider needs a range. */
export const maxSliderValue = ({ labels }: Series): number => (labels.length ? labels.length - 1 : 1);

/** A period in Unix seconds. An infinite end means the first or the last sample, also when more samples arrive. */
export interface Period {
  readonly from: number;
  readonly to: number;
}
const wholePeriod: Period = { from: -Infinity, to: Infinity };

/** Returns the positions of the first and the last sample in a period. If there is none, returns the whole range. */
function findPeriod(series: Series, { from, to }: Period): IndexRange {
  const { times = [] } = series;
  const left = times.findIndex(time => time >= from);
  const right = times.findLastIndex(time => time <= to);
  return left >= 0 && left <= right ? [left, right] : [0, maxSliderValue(series)];
}

export interface ChartWindowOptions {
  /** Set if the sample under the slider's right handle isn't part of the selection. */
  excludesRightEnd?: true;
}

export class ChartWindow {
  readonly state = observableState({
    /** Whether samples are being read from the phone's storage for the first time. */
    loadLocalData: false,
    /** Whether samples are being loaded from the cloud, and there is no chart yet. */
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
  /** The period of `riZhiData`. */
  private croppedPeriod = wholePeriod;
  /** The period between the slider's handles. */
  private selectedPeriod = wholePeriod;
  /** The period that the chart shows. */
  shownPeriod = wholePeriod;

  constructor(private readonly options: ChartWindowOptions = {}) {}

  private get selectedSeries(): Series {
    const [left, right] = this.state.logMultiSliderValue;
    const lastIndex = this.options.excludesRightEnd ? right - 1 : right;
    return sliceSeries(this.state.riZhiData, [left, lastIndex]);
  }

  /** Replaces the full series. The selected period stays selected. The chart changes only with `redraw`. */
  setFullSeries(series: Series): void {
    this.riZhiDataInit = series;
    this.setSliderSeries(sliceSeries(series, findPeriod(series, this.croppedPeriod)));
  }

  /** Draws the samples of the shown period, after the full series has changed. */
  redraw(): void {
    this.state.chart = sliceSeries(this.riZhiDataInit, findPeriod(this.riZhiDataInit, this.shownPeriod));
  }

  /** Draws the samples of a period. The slider doesn't move. */
  showPeriod(period: Period): void {
    this.shownPeriod = period;
    this.redraw();
  }

  readonly selectRange = action((range: IndexRange) => {
    const { riZhiData } = this.state;
    const { times = [] } = riZhiData;
    const [left, right] = range;
    // A handle at the end of the slider stands for the end of the cropped period, also when more samples arrive.
    const firstSelectedTime = left > 0 ? times[left] : undefined;
    const lastSelectedTime = right < maxSliderValue(riZhiData) ? times[right] : undefined;
    this.selectedPeriod = {
      from: firstSelectedTime ?? this.croppedPeriod.from,
      to: lastSelectedTime ?? this.croppedPeriod.to,
    };
    this.shownPeriod = this.selectedPeriod;
    this.state.logMultiSliderValue = range;
    this.state.chart = this.selectedSeries;
  });

  /** Limits the slider to the selected samples. The chart doesn't change, because `selectRange` has already drawn them. */
  readonly cropToSelection = action(() => {
    this.croppedPeriod = this.selectedPeriod;
    this.setSliderSeries(this.selectedSeries);
  });

  readonly restoreFullSeries = action(() => {
    this.croppedPeriod = wholePeriod;
    this.selectedPeriod = wholePeriod;
    this.setSliderSeries(this.riZhiDataInit);
    this.showPeriod(wholePeriod);
  });

  private readonly setSliderSeries = action((series: Series) => {
    this.state.riZhiData = series;
    this.state.logMultiSliderValue = findPeriod(series, this.selectedPeriod);
  });
}
