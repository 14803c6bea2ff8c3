/** The three segments that a thermostat works through: every so many minutes a step up or down, for so many hours. */
import { observableState } from '../../../navigation/Screen';
import { keepChinese } from '../../../shell/i18n';
import { unitSymbol } from '../../kit/readings/degrees';
import { toggleOptimistically, applyReport } from '../../kit/link/setOptimistically';
import { numberOf } from '../../kit/readings/numberOf';
import { toRawNumber } from '../../kit/readings/decimals';
import { itemAt, isCode } from '../../kit/readings/readings';
import type { FieldConfig } from '../controls/Fields';
import { unitOf } from '../link/status';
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

const parseSegment = (row: unknown) => ({
  hours: numberOf(itemAt(row, 1)),
  minutes: numberOf(itemAt(row, 2)),
  step: numberOf(itemAt(row, 3)) / 10,
});

export class Program {
  /** Nothing until the device has told. A write shows only with its next reply. */
  readonly state = observableState({ sanDuanWenDuShuJu: undefined as ReturnType<typeof parseSegment>[] | undefined });

  readonly enabled = observableState<Record<Segment, boolean | undefined>>({
    1: undefined,
    2: undefined,
    3: undefined,
  });

  constructor(private readonly link: ThermostatLink) {}

  applyReport(param: unknown): void {
    if (!Array.isArray(param) || param.length !== segments.length || !param.every(Array.isArray)) return;
    this.state.sanDuanWenDuShuJu = param.map(parseSegment);
    const [first, second, third] = param.map(row => isCode(itemAt(row, 0), 1));
    applyReport(this.enabled, { 1: first, 2: second, 3: third });
  }

  flip(segment: Segment): void {
    const { link } = this;
    toggleOptimistically(link.screen, this.enabled, segment, to =>
      link.wenDuSheBeiSetArray('WListEnable', [segment, to]),
    );
  }

  configOf(key: SegmentField): FieldConfig {
    const [part, segment] = [key.slice(0, -1) as Part, Number(key.at(-1)) as Segment];
    const { method, title, unit } = segmentParts[part];
    return {
      title: `${segmentTitles[segment]} ${title}`,
      unit: unit ?? unitSymbol(unitOf(this.link.state.status), '°F'),
      value: this.state.sanDuanWenDuShuJu?.[segment - 1]?.[part],
      decimals: part === 'step' ? 1 : 0,
      send: number => {
        const value = part === 'step' ? toRawNumber(number, 1) : number;
        if (value !== undefined) this.link.wenDuSheBeiSetArray(method, [segment, value]);
      },
    };
  }
}
