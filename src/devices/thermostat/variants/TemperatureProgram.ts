/**
 * The temperature program of a thermostat. It has three segments. Each segment lasts for some hours, and raises or
 * lowers the temperature by one step every few minutes.
 */
import { observableState } from '../../../navigation/Screen';
import { keepChinese } from '../../../shell/i18n';
import { unitSymbol } from '../../kit/readings/temperatureUnits';
import { toggleOptimistically, applyReport } from '../../kit/link/setOptimistically';
import { parseNumber } from '../../kit/readings/parseNumber';
import { toRawNumber } from '../../kit/readings/decimals';
import { equalsCode } from '../../kit/readings/readings';
import type { FieldConfig } from '../controls/Fields';
import { getUnit } from '../link/status';
import type { ThermostatLink } from '../link/ThermostatLink';

export const segments = [1, 2, 3] as const;
export type Segment = (typeof segments)[number];
export const segmentTitles = { 1: keepChinese('第一段'), 2: keepChinese('第二段'), 3: keepChinese('第三段') };

const segmentParts = {
  hours: { method: 'WListHour', title: keepChinese('工作时长'), unit: keepChinese('时') },
  minutes: { method: 'WListMinu', title: keepChinese('每'), unit: keepChinese('分钟') },
  step: { method: 'WListTemp', title: keepChinese('温度'), unit: undefined },
};
type Part = keyof typeof segmentParts;
export type SegmentField = `${Part}${Segment}`;

/** A segment as the thermostat reports it. `isOn` is 0 or 1, and `step` is in tenths of a degree. */
type ReportedSegment = [isOn: unknown, hours: unknown, minutes: unknown, step: unknown];

const parseSegment = ([, hours, minutes, step]: ReportedSegment) => ({
  hours: parseNumber(hours),
  minutes: parseNumber(minutes),
  step: parseNumber(step) / 10,
});

const isProgram = (param: unknown): param is ReportedSegment[] =>
  Array.isArray(param) && param.length === segments.length && param.every(Array.isArray);

export class TemperatureProgram {
  readonly state = observableState({
    /**
     * "Temperature data of the three segments". `undefined` until the first report. There is no optimistic update:
     * changes show when the device reports them.
     */
    sanDuanWenDuShuJu: undefined as ReturnType<typeof parseSegment>[] | undefined,
  });

  /** Whether each segment is on. `undefined` until the first report. */
  readonly enabledSegments = observableState<Record<Segment, boolean | undefined>>({
    1: undefined,
    2: undefined,
    3: undefined,
  });

  constructor(private readonly link: ThermostatLink) {}

  applyReport(param: unknown): void {
    if (!isProgram(param)) return;
    this.state.sanDuanWenDuShuJu = param.map(parseSegment);
    const [first, second, third] = param.map(([isOn]) => equalsCode(isOn, 1));
    applyReport(this.enabledSegments, { 1: first, 2: second, 3: third });
  }

  toggleSegment(segment: Segment): void {
    const { link } = this;
    toggleOptimistically(link.screen, this.enabledSegments, segment, newValue =>
      link.wenDuSheBeiSetArray('WListEnable', [segment, newValue]),
    );
  }

  getFieldConfig(key: SegmentField): FieldConfig {
    // A key consists of a part and the number of a segment, for example "minutes1".
    const part = key.slice(0, -1) as Part;
    const segment = Number(key.at(-1)) as Segment;
    const { method, title, unit } = segmentParts[part];
    return {
      title: `${segmentTitles[segment]} ${title}`,
      unit: unit ?? unitSymbol(getUnit(this.link.state.status), { fahrenheit: '°F' }),
      value: this.state.sanDuanWenDuShuJu?.[segment - 1]?.[part],
      decimals: part === 'step' ? 1 : 0,
      send: numberText => {
        const value = part === 'step' ? toRawNumber(numberText, 1) : numberText;
        if (value !== undefined) this.link.wenDuSheBeiSetArray(method, [segment, value]);
      },
    };
  }
}
