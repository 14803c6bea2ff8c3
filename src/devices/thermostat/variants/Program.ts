/** The three segments that a thermostat works through: every so many minutes a step up or down, for so many hours. */
import { watched } from '../../../navigation/Screen';
import { chinese } from '../../../shell/i18n';
import { unitSign } from '../../kit/readings/degrees';
import { flip, takeIn } from '../../kit/line/turn';
import { numberOf } from '../../kit/readings/numberOf';
import { rawOf } from '../../kit/readings/decimals';
import { at, is } from '../../kit/readings/readings';
import type { FieldRow } from '../controls/Fields';
import { unitOf } from '../line/status';
import type { ThermostatLine } from '../line/ThermostatLine';

export const segments = [1, 2, 3] as const;
export type Segment = (typeof segments)[number];
export const segmentTitles = { 1: chinese('第一段'), 2: chinese('第二段'), 3: chinese('第三段') };

const parts = {
  hours: { method: 'WListHour', title: chinese('工作时长'), unit: chinese('时') },
  minutes: { method: 'WListMinu', title: chinese('每'), unit: chinese('分钟') },
  step: { method: 'WListTemp', title: chinese('温度'), unit: undefined },
};
type Part = keyof typeof parts;
export type SegmentField = `${Part}${Segment}`;

const segmentOf = (row: unknown) => ({
  hours: numberOf(at(row, 1)),
  minutes: numberOf(at(row, 2)),
  step: numberOf(at(row, 3)) / 10,
});

export class Program {
  /** Nothing until the device has told. A write shows only with its next reply. */
  readonly state = watched({ sanDuanWenDuShuJu: undefined as ReturnType<typeof segmentOf>[] | undefined });

  readonly enabled = watched<Record<Segment, boolean | undefined>>({ 1: undefined, 2: undefined, 3: undefined });

  constructor(private readonly line: ThermostatLine) {}

  reported(param: unknown): void {
    if (!Array.isArray(param) || param.length !== segments.length || !param.every(Array.isArray)) return;
    this.state.sanDuanWenDuShuJu = param.map(segmentOf);
    const [first, second, third] = param.map(row => is(at(row, 0), 1));
    takeIn(this.enabled, { 1: first, 2: second, 3: third });
  }

  flip(segment: Segment): void {
    const { line } = this;
    flip(line.screen, this.enabled, segment, to => line.wenDuSheBeiSetArray('WListEnable', [segment, to]));
  }

  fieldOf(key: SegmentField): FieldRow {
    const [part, segment] = [key.slice(0, -1) as Part, Number(key.at(-1)) as Segment];
    const { method, title, unit } = parts[part];
    return {
      title: `${segmentTitles[segment]} ${title}`,
      unit: unit ?? unitSign(unitOf(this.line.state.status), '°F'),
      value: this.state.sanDuanWenDuShuJu?.[segment - 1]?.[part],
      decimals: part === 'step' ? 1 : 0,
      send: number => {
        const value = part === 'step' ? rawOf(number, 1) : number;
        if (value !== undefined) this.line.wenDuSheBeiSetArray(method, [segment, value]);
      },
    };
  }
}
