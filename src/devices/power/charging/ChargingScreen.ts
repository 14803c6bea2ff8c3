/** How a supply charges a battery, and how it draws on a solar cell: a short record that is read, changed and saved. */
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { t, type TextKey } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { decimalTextFilter } from '../../kit/entry/typed';
import { commandText } from '../../kit/line/commandText';
import { Busy } from '../../kit/line/Busy';
import { GuestLink } from '../../kit/line/GuestLink';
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
  readonly state = watched({
    /** The positions that the page shows; NaN where the supply has given no whole number. */
    record: [] as readonly number[],
    /** Of the fields that the user has typed in since the last reply, by position. */
    texts: {} as Readonly<Record<number, string>>,
  });
  readonly busy = new Busy(this);
  private readonly units = new SupplyUnits(this);
  private readonly link: GuestLink;
  /** What the reply held behind the positions that the page shows. */
  private rest: unknown[] = [];
  /** The field whose text is not in the record yet. */
  private inEdit: Setting | undefined;
  private lastReply = '';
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
      reported: report => this.reported(report),
      subscribed: () => this.read(),
    });
  }

  protected override open() {
    this.busy.hold();
    this.link.open();
    this.link.whenLinked(() => this.read(), { lacks: () => !this.state.record.length });
  }

  private read(): void {
    this.busy.hold();
    this.link.command(() => this.link.send(commandText(this.mode.methods.read, '0')));
  }

  private reported({ method, param }: Report): void {
    const { methods, settings, keepsRecord } = this.mode;
    if (method !== methods.reply) return;
    this.busy.answered();
    // Over Bluetooth the supply is asked twice, and its second answer must not undo an entry.
    if (!Array.isArray(param) || JSON.stringify(param) === this.lastReply) return;
    this.lastReply = JSON.stringify(param);
    const shown = 2 * settings.length;
    const record = param.slice(0, shown).map((value, at) => {
      const raw = numberOf(value);
      return Number.isSafeInteger(raw) ? (at % 2 && !keepsRecord ? Number(raw === 1) : raw) : NaN;
    });
    this.rest = keepsRecord ? param.slice(shown) : [];
    this.inEdit = undefined;
    Object.assign(this.state, { record, texts: {} });
  }

  private decimalsOf({ decimals }: Setting): number | undefined {
    const { known } = this.units;
    return decimals === 'current' ? known && decimalsOf(known, 'current') : decimals;
  }

  /** Nothing while the value or its scale is unknown: the field then takes no entry. */
  textOf(setting: Setting): string | undefined {
    const { texts, record } = this.state;
    const decimals = this.decimalsOf(setting);
    return decimals === undefined ? undefined : (texts[setting.at] ?? scaled(record[setting.at], decimals, decimals));
  }

  isOn({ at }: Setting): boolean | undefined {
    const raw = this.state.record[at + 1];
    return Number.isInteger(raw) ? raw === 1 : undefined;
  }

  flip(setting: Setting): void {
    const on = this.isOn(setting);
    if (on !== undefined) this.store(setting.at + 1, on ? 0 : 1);
  }

  type(setting: Setting, text: string): void {
    if (this.textOf(setting) === undefined) return;
    if (this.inEdit !== setting) this.endEdit();
    this.inEdit = setting;
    this.show(setting, decimalTextFilter(text, { decimals: this.decimalsOf(setting) }).slice(0, longest));
  }

  /** A field is left: its text becomes a number of the record. */
  endEdit(): void {
    const setting = this.inEdit;
    if (!setting) return;
    this.inEdit = undefined;
    const { range, fallback, at } = setting;
    const [typed, decimals] = [this.textOf(setting), this.decimalsOf(setting)!];
    const refused = range && (numberOf(typed) < range.least || numberOf(typed) > range.most);
    if (refused) {
      this.refusedAt = performance.now();
      this.toast(t(range.refusal), refusalShows);
    }
    const text = refused ? fallback : (rounded(typed, decimals) ?? fallback);
    this.show(setting, text);
    this.store(at, rawOf(text, decimals)!);
  }

  private show({ at }: Setting, text: string): void {
    this.state.texts = { ...this.state.texts, [at]: text };
  }

  private store(at: number, raw: number): void {
    this.state.record = this.state.record.map((old, position) => (position === at ? raw : old));
  }

  handleSave(): void {
    this.endEdit();
    // Where the tap itself takes the focus away, the refusal has come just before it.
    if (!this.isOpen || performance.now() - this.refusedAt < refusalShows) return;
    const { record } = this.state;
    if (record.length < 2 * this.mode.settings.length || record.some(Number.isNaN)) return this.read();
    const param = JSON.stringify([...record, ...this.rest]);
    this.link.commandAnyway(() => this.link.send(commandText(this.mode.methods.write, param)));
    this.end();
    this.place.close();
  }
}
