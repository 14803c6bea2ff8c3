/** How a supply charges a battery, and how it draws on a solar cell: a short record that is read, changed and saved. */
import { type Place, Screen } from '../../../navigation/Screen';
import { t, type TextKey } from '../../../shell/i18n';
import type { ConnType } from '../../../shell/links/lanLink';
import type { Report } from '../../../shell/links/report';
import { Draft } from '../../kit/entry/Draft';
import { decimalTextFilter } from '../../kit/entry/typed';
import { commandText } from '../../kit/line/texts';
import { Busy } from '../../kit/line/Busy';
import { GuestLink } from '../../kit/line/GuestLink';
import { OwnAnswers } from '../../kit/line/OwnAnswers';
import { numberOf } from '../../kit/readings/numberOf';
import { rawOf, rounded, scaled } from '../../kit/readings/decimals';
import { decimalsOf } from '../../kit/readings/registers';
import { SupplyUnits } from '../../kit/readings/SupplyUnits';
import type { SidePageParams } from '../params';

/** A number at its position of the record, and its switch at the next. */
export interface Setting {
  id: string;
  at: number;
  title?: TextKey;
  label: TextKey;
  unit?: string;
  /** "current": those of the supply's model class. */
  decimals: number | 'current';
  /** Stands in for an entry that is empty or refused. */
  fallback: string;
  range?: { least: number; most: number; refusal: TextKey };
  switchLabel: TextKey;
  noteTitle?: TextKey;
  note: TextKey;
}

interface Mode {
  tag: string;
  methods: { read: string; reply: string; write: string };
  settings: Setting[];
  /** Over the broker any readable message lowers the cover, not only the reply. */
  anyWordAnswers?: true;
  /** The record goes back whole, as far as it was not changed; otherwise only what the page shows. */
  keepsRecord?: true;
}

// prettier-ignore
export const modes = {
  battery: {
    tag: 'dianchimonitor',
    methods: { read: 'Rbat', reply: 'bat', write: 'Wbat' },
    anyWordAnswers: true,
    keepsRecord: true,
    settings: [
      {
        id: 'cut-off', at: 0, title: 'DIANYUANDIANCHI充满自停功能', label: 'DIANYUANDIANCHI满电截止电流', unit: 'A',
        decimals: 'current', fallback: '0', switchLabel: 'SHOUSHI开关', note: 'DIANYUANDIANCHI电流提示',
      },
      {
        id: 'threshold', at: 2, title: 'DIANYUANDIANCHI电池自动充电', label: 'DIANYUANDIANCHI电池欠压阈值', unit: 'V',
        decimals: 2, fallback: '0.00', switchLabel: 'SHOUSHI开关', note: 'DIANYUANDIANCHI电压提示',
      },
    ],
  },
  mppt: {
    tag: 'mpptmonitor',
    methods: { read: 'Rmppt', reply: 'mppt', write: 'Wmppt' },
    settings: [
      {
        id: 'ratio', at: 0, label: 'DIANYUANDIANCHIMPPT系数', decimals: 2, fallback: '0.80',
        range: { least: 0.7, most: 1, refusal: 'MPPT提示' }, switchLabel: 'DIANYUANDIANCHIMPPT开关',
        noteTitle: 'DIANYUANDIANCHIMPPT注意事项', note: 'DIANYUANDIANCHIMPPT注意事项内容',
      },
    ],
  },
} satisfies Record<string, Mode>;

/** A longer number would not stay whole in the record's units. */
const longest = 12;
const refusalShows = 1000;

export class ChargingScreen extends Screen<SidePageParams> {
  /** The supply's record by position, raw; of a field that the user has typed in, its text. */
  readonly form = new Draft<Readonly<Record<number, unknown>>>([]);
  readonly busy = new Busy(this);
  private readonly units = new SupplyUnits(this);
  private readonly link: GuestLink;
  private readonly answers = new OwnAnswers(this, () => this.askSupply());
  private refusedAt = -Infinity;

  constructor(
    place: Place<SidePageParams>,
    readonly mode: Mode,
  ) {
    super(place);
    const topic = `PROWT${this.params.macAddress}`;
    this.link = new GuestLink(this, 'sidePage', {
      tag: mode.tag,
      connectQjMqtt: () => this.link.broker.subscribe(topic, 0),
      heard: mode.anyWordAnswers
        ? ({ destinationName }, said) => destinationName === topic && said !== undefined && this.busy.answered()
        : undefined,
      reported: (report, way) => this.reported(report, way),
      subscribed: () => this.read(),
    });
  }

  protected override open() {
    this.busy.hold();
    this.link.open();
    this.link.whenLinked(() => this.read(), { lacks: () => !this.isKnown });
  }

  private read(): void {
    this.busy.hold();
    this.answers.read();
  }

  private askSupply(): void {
    const question = commandText(this.mode.methods.read, '0');
    this.link.command(() => this.answers.send(() => this.link.send(question)));
  }

  private reported({ method, param }: Report, way: ConnType): void {
    const { methods, settings, keepsRecord } = this.mode;
    if (method !== methods.reply) return;
    this.busy.answered();
    if (!Array.isArray(param)) return;
    // A master's slaves all answer with one voice.
    if (!this.params.addr) this.answers.expect();
    if (!this.answers.isOwn(param.join(), way)) return;
    const shown = param.slice(0, 2 * settings.length).map((value, at) => {
      const raw = numberOf(value);
      return Number.isSafeInteger(raw) ? (at % 2 && !keepsRecord ? Number(raw === 1) : raw) : NaN;
    });
    this.form.reported(keepsRecord ? [...shown, ...param.slice(shown.length)] : shown);
  }

  /** While the record is in doubt, only what the user has entered. */
  private get shown() {
    return this.answers.state.isRead ? this.form.shown : this.form.changes;
  }

  private get isKnown(): boolean {
    return (
      this.answers.state.isRead &&
      this.mode.settings.every(({ at }) => [at, at + 1].every(place => Number.isInteger(this.form.told[place])))
    );
  }

  private decimalsOf({ decimals }: Setting): number | undefined {
    const { known } = this.units;
    return decimals === 'current' ? known && decimalsOf(known, 'current') : decimals;
  }

  /** Nothing while the value or its scale is unknown: the field then takes no entry. */
  textOf(setting: Setting): string | undefined {
    const decimals = this.decimalsOf(setting);
    const value = this.shown[setting.at];
    if (decimals === undefined) return undefined;
    return typeof value === 'string' ? value : scaled(value, decimals, decimals);
  }

  isOn({ at }: Setting): boolean | undefined {
    const raw = this.shown[at + 1];
    return Number.isInteger(raw) ? raw === 1 : undefined;
  }

  flip(setting: Setting): void {
    const on = this.isOn(setting);
    if (on !== undefined) this.form.change({ [setting.at + 1]: on ? 0 : 1 });
  }

  type(setting: Setting, text: string): void {
    if (this.textOf(setting) === undefined) return;
    const typed = decimalTextFilter(text, { decimals: this.decimalsOf(setting) }).slice(0, longest);
    this.form.change({ [setting.at]: typed });
  }

  /** A field is left. */
  endEdit(setting: Setting): void {
    const { range, fallback, at } = setting;
    const typed = this.form.changes[at];
    if (typeof typed !== 'string') return;
    const refused = range && (numberOf(typed) < range.least || numberOf(typed) > range.most);
    if (refused) {
      this.refusedAt = performance.now();
      this.toast(t(range.refusal), refusalShows);
    }
    this.form.change({ [at]: refused ? fallback : (rounded(typed, this.decimalsOf(setting)!) ?? fallback) });
  }

  handleSave(): void {
    const { settings, methods } = this.mode;
    for (const setting of settings) this.endEdit(setting);
    // Where the tap itself takes the focus away, the refusal has come just before it.
    if (!this.isOpen || performance.now() - this.refusedAt < refusalShows) return;
    if (!this.isKnown) {
      this.toast(t('SC1000351'));
      return this.read();
    }
    const record = Object.values(this.form.shown);
    for (const setting of settings) {
      const value = record[setting.at];
      if (typeof value === 'string') record[setting.at] = rawOf(value, this.decimalsOf(setting)!);
    }
    this.link.command(() => this.link.send(commandText(methods.write, JSON.stringify(record))));
    this.end();
    this.place.close();
  }
}
