/** The form in which a data group is read, changed and written back. Its screen brings the line and the texts. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { Keypad } from '../entry/Keypad';
import type { DeviceLink } from '../line/DeviceLink';
import { numberOf } from '../readings/numberOf';
import { is } from '../readings/readings';
import type { Supply } from '../readings/registers';
import { fieldKeypad, type GroupField, groupFields, type GroupRecord, readGroup, type TypedField } from './groupRecord';

/** How the editors differ. */
export interface FormRules {
  /** The reply's `status` says how a write went; otherwise every reply is a success. */
  byStatus?: true;
  /** It has a row for the probe's limit; otherwise that goes back as it came. */
  probeRow?: true;
  /** Between a tap on a group and its reply, Submit writes what is shown into the new group; otherwise it refuses. */
  writesShown?: true;
}

export interface FormPlan extends FormRules {
  link: Pick<DeviceLink, 'command'>;
  /** `model` and "F-C" of the supply that is read; nothing while they are unknown. */
  units(): Supply | undefined;
  /** These two publish their texts. The write tells whether it left. */
  read(group: number): void;
  write(group: number, record: GroupRecord): boolean;
}

export class DataGroupForm {
  readonly state = watched({ dangQianShuJuZu: 0, record: [] as GroupRecord });
  readonly keypad: Keypad;
  /** The record in sight is still that of the group before. */
  private isStale = false;
  /** A write has gone out, and no record has come since. */
  private isTiJiao = false;

  constructor(
    private readonly screen: Screen,
    readonly plan: FormPlan,
  ) {
    this.keypad = new Keypad(screen);
  }

  /** What the rows show. A field that is missing here reads "--" and takes no entry. */
  get group(): Supply {
    return readGroup(this.state.record, this.plan.units());
  }

  /** What was asked for last is not in sight yet. */
  get isWaiting(): boolean {
    return this.isStale || !this.state.record.length;
  }

  /** Asks for the group that is selected when the text goes out. */
  powerGDRead(): void {
    this.plan.link.command(() => this.plan.read(this.state.dangQianShuJuZu));
  }

  select(group: number): void {
    this.state.dangQianShuJuZu = group;
    this.isStale = true;
    this.powerGDRead();
  }

  /** Another supply is meant from now on: nothing of the last one stays in sight, or can be written. */
  clear(): void {
    this.keypad.close();
    this.state.record = [];
  }

  /** A reply names no group: it is taken for the selected one, and for the answer to a pending write. */
  replied({ param, status }: Report): void {
    if (!Array.isArray(param)) return;
    this.state.record = param.map(numberOf);
    this.isStale = false;
    this.acknowledged(status);
  }

  /** The answer to a pending write, without its record. */
  acknowledged(status: unknown): void {
    if (!this.isTiJiao) return;
    this.isTiJiao = false;
    if (!this.plan.byStatus || is(status, 1)) this.screen.toast(t('SC1000349'));
    else if (is(status, 0)) this.screen.toast(t('SC1000351'));
  }

  edit(field: TypedField): void {
    const { group } = this;
    if (group[field] !== undefined) this.keypad.open(fieldKeypad(group, field, raw => this.store(field, raw)));
  }

  flipPowerOn(): void {
    const now = this.group['S-INI'];
    if (now !== undefined) this.store('S-INI', now === 0 ? 1 : 0);
  }

  private store(field: GroupField, raw: number): void {
    this.state.record = this.state.record.map((old, position) => (groupFields[position] === field ? raw : old));
  }

  xiuGaiShuJuZu(): void {
    const { record, dangQianShuJuZu: group } = this.state;
    const { link, writesShown } = this.plan;
    if (!record.length || !record.every(Number.isSafeInteger) || (this.isStale && !writesShown))
      return this.screen.toast(t('SC1000351'));
    const send = () => {
      this.isTiJiao = this.plan.write(group, record);
      this.plan.read(group);
    };
    // Another group may have been tapped while the broker was away.
    link.command(send, () => this.xiuGaiShuJuZu());
  }
}
