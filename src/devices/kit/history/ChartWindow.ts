/** The data of a history chart: the full series, and the part of it that the user selects with a range slider. */
import { action } from 'mobx';

import { observableState } from '../../../navigation/Screen';
import { emptySeries, type IndexRange, sliceSeries, type Series } from '../../../widgets/charts/series';

/**
 * The highest position of the range slider, which is the index of the last sample. 1 without samples: a slider needs a
 * range.
 */
export const maxSliderValue = ({ labels }: Series): number => (labels.length ? labels.length - 1 : 1);

/** A period in Unix seconds. Infinite values stand for the first and the last sample, also when more samples arrive. */
export interface Period {
  readonly from: number;
  readonly to: number;
}
const wholePeriod: Period = { from: -Infinity, to: Infinity };

/**
 * Returns the indexes of the first and the last sample in a period. If the period has no samples, returns the whole
 * range.
 */
function findPeriod(series: Series, { from, to }: Period): IndexRange {
  const { times = [] } = series;
  const left = times.findIndex(time => time >= from);
  const right = times.findLastIndex(time => time <= to);
  return left >= 0 && left <= right ? [left, right] : [0, maxSliderValue(series)];
}

export interface ChartWindowOptions {
  /** Leaves out the sample at the slider's right handle when the chart shows the selection. */
  excludesRightEnd?: true;
}

export class ChartWindow {
  readonly state = observableState({
    /** Whether samples are being read from the phone's storage, and there is no chart yet. */
    loadLocalData: false,
    /** Whether samples are being loaded from the cloud, and there is no chart yet. */
    loadCloudData: false,
    /** The series that the chart draws. */
    chart: emptySeries,
    /** The log data that the range slider covers: all samples, or those that remain after cropping. */
    riZhiData: emptySeries,
    /** The positions of the slider's two handles, which are indexes in `riZhiData`. */
    logMultiSliderValue: [0, 1] as IndexRange,
  });
  /** The full series, to restore it after the user has cropped the chart. */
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

  /**
   * Replaces the full series. The selected period stays selected. Call `redraw` to show the new samples in the chart.
   */
  setFullSeries(series: Series): void {
    this.riZhiDataInit = series;
    const croppedRange = findPeriod(series, this.croppedPeriod);
    this.setSliderSeries(sliceSeries(series, croppedRange));
  }

  /** Updates the chart after the full series has changed. The chart still shows the same period. */
  redraw(): void {
    const shownRange = findPeriod(this.riZhiDataInit, this.shownPeriod);
    this.state.chart = sliceSeries(this.riZhiDataInit, shownRange);
  }

  /** Draws the samples of a period. The slider doesn't move. */
  showPeriod(period: Period): void {
    this.shownPeriod = period;
    this.redraw();
  }

  /** Selects the samples between the slider's handles, and shows them in the chart. */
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

  /**
   * Limits the slider to the selected samples. The chart doesn't change, because `selectRange` has already drawn them.
   */
  readonly cropToSelection = action(() => {
    this.croppedPeriod = this.selectedPeriod;
    this.setSliderSeries(this.selectedSeries);
  });

  /** Undoes all cropping, and selects all samples. */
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
