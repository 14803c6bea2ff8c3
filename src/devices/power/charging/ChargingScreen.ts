/** How a supply charges a battery, and how it draws on a solar cell: a short record that is read, changed and saved. */
import { type ScreenNavigation, Screen } from '../../../navigation/Screen';
import { t, type TextKey } from '../../../shell/i18n';
import type { ConnType } from '../../../shell/links/LanLink';
import type { Report } from '../../../shell/links/report';
import { Draft } from '../../kit/entry/Draft';
import { decimalTextFilter } from '../../kit/entry/numberText';
import { commandText } from '../../kit/link/commandTexts';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { SubpageLink } from '../../kit/link/SubpageLink';
import { ReplyMatcher } from '../../kit/link/ReplyMatcher';
import { numberOf } from '../../kit/readings/numberOf';
import { toRawNumber, roundDecimal, shiftAndRound } from '../../kit/readings/decimals';
import { registerDecimals } from '../../kit/readings/registers';
import { SupplyUnits } from '../../kit/readings/SupplyUnits';
import type { SupplySubpageParams } from '../params';

/** A number at its position of the record, and its switch at the next. */
export interface Setting {
  id: string;
  position: number;
  title?: TextKey;
  label: TextKey;
  unit?: string;
  /** "current": those of the supply's model class. */
  decimals: number | 'current';
  /** Stands in for an entry that is empty or refused. */
  fallback: string;
  range?: { min: number; max: number; errorText: TextKey };
  switchLabel: TextKey;
  noteTitle?: TextKey;
  note: TextKey;
}

interface ChargingMode {
  tag: string;
  methods: { read: string; reply: string; write: string };
  settings: Setting[];
  /** Over the broker any readable message lowers the cover, not only the reply. */
  anyMessageHidesOverlay?: true;
  /** The record goes back whole, as far as it was not changed; otherwise only what the page shows. */
  writesWholeRecord?: true;
}

// prettier-ignore
export const chargingModes = {
  battery: {
    tag: 'dianchimonitor',
    methods: { read: 'Rbat', reply: 'bat', write: 'Wbat' },
    anyMessageHidesOverlay: true,
    writesWholeRecord: true,
    settings: [
      {
        id: 'cut-off', position: 0, title: 'DIANYUANDIANCHI充满自停功能', label: 'DIANYUANDIANCHI满电截止电流', unit: 'A',
        decimals: 'current', fallback: '0', switchLabel: 'SHOUSHI开关', note: 'DIANYUANDIANCHI电流提示',
      },
      {
        id: 'threshold', position: 2, title: 'DIANYUANDIANCHI电池自动充电', label: 'DIANYUANDIANCHI电池欠压阈值', unit: 'V',
        decimals: 2, fallback: '0.00', switchLabel: 'SHOUSHI开关', note: 'DIANYUANDIANCHI电压提示',
      },
    ],
  },
  mppt: {
    tag: 'mpptmonitor',
    methods: { read: 'Rmppt', reply: 'mppt', write: 'Wmppt' },
    settings: [
      {
        id: 'ratio', position: 0, label: 'DIANYUANDIANCHIMPPT系数', decimals: 2, fallback: '0.80',
        range: { min: 0.7, max: 1, errorText: 'MPPT提示' }, switchLabel: 'DIANYUANDIANCHIMPPT开关',
        noteTitle: 'DIANYUANDIANCHIMPPT注意事项', note: 'DIANYUANDIANCHIMPPT注意事项内容',
      },
    ],
  },
} satisfies Record<string, ChargingMode>;

/** A longer number would not stay whole in the record's units. */
const maxTextLength = 12;
const errorToastDuration = 1000;

export class ChargingScreen extends Screen<SupplySubpageParams> {
  /** The supply's record by position, raw; of a field that the user has typed in, its text. */
  readonly form = new Draft<Readonly<Record<number, unknown>>>([]);
  readonly busy = new BusyOverlay(this);
  private readonly units = new SupplyUnits(this);
  private readonly link: SubpageLink;
  private readonly replyMatcher = new ReplyMatcher(this, () => this.sendQuery());
  private lastErrorTime = -Infinity;

  constructor(
    navigation: ScreenNavigation<SupplySubpageParams>,
    readonly mode: ChargingMode,
  ) {
    super(navigation);
    const topic = `PROWT${this.params.macAddress}`;
    this.link = new SubpageLink(this, 'sidePage', {
      tag: mode.tag,
      connectQjMqtt: () => this.link.broker.subscribe(topic, 0),
      onMessage: mode.anyMessageHidesOverlay
        ? ({ destinationName }, report) => destinationName === topic && report !== undefined && this.busy.hide()
        : undefined,
      onReport: (report, transport) => this.applyReport(report, transport),
      onBluetoothSubscribed: () => this.loadRecord(),
    });
  }

  protected override onOpen() {
    this.busy.showWithoutTimeout();
    this.link.open();
    this.link.onConnected(() => this.loadRecord(), { needsData: () => !this.isLoaded });
  }

  private loadRecord(): void {
    this.busy.showWithoutTimeout();
    this.replyMatcher.read();
  }

  private sendQuery(): void {
    const query = commandText(this.mode.methods.read, '0');
    this.link.command(() => this.replyMatcher.send(() => this.link.send(query)));
  }

  private applyReport({ method, param }: Report, transport: ConnType): void {
    const { methods, settings, writesWholeRecord } = this.mode;
    if (method !== methods.reply) return;
    this.busy.hide();
    if (!Array.isArray(param)) return;
    // A master's slaves all answer with one voice.
    if (!this.params.addr) this.replyMatcher.expectReply();
    if (!this.replyMatcher.acceptAnswer(param.join(), transport)) return;
    const parsedValues = param.slice(0, 2 * settings.length).map((value, position) => {
      const raw = numberOf(value);
      return Number.isSafeInteger(raw) ? (position % 2 && !writesWholeRecord ? Number(raw === 1) : raw) : NaN;
    });
    this.form.applyReport(writesWholeRecord ? [...parsedValues, ...param.slice(parsedValues.length)] : parsedValues);
  }

  /** While the record is in doubt, only what the user has entered. */
  private get shownValues() {
    return this.replyMatcher.state.isRead ? this.form.values : this.form.changes;
  }

  private get isLoaded(): boolean {
    return (
      this.replyMatcher.state.isRead &&
      this.mode.settings.every(({ position }) =>
        [position, position + 1].every(i => Number.isInteger(this.form.reported[i])),
      )
    );
  }

  private decimalsOf({ decimals }: Setting): number | undefined {
    const { reported } = this.units;
    return decimals === 'current' ? reported && registerDecimals(reported, 'current') : decimals;
  }

  /** Nothing while the value or its scale is unknown: the field then takes no entry. */
  formatValue(setting: Setting): string | undefined {
    const decimals = this.decimalsOf(setting);
    const value = this.shownValues[setting.position];
    if (decimals === undefined) return undefined;
    return typeof value === 'string' ? value : shiftAndRound(value, decimals, decimals);
  }

  isOn({ position }: Setting): boolean | undefined {
    const raw = this.shownValues[position + 1];
    return Number.isInteger(raw) ? raw === 1 : undefined;
  }

  toggle(setting: Setting): void {
    const isOn = this.isOn(setting);
    if (isOn !== undefined) this.form.change({ [setting.position + 1]: isOn ? 0 : 1 });
  }

  changeText(setting: Setting, text: string): void {
    if (this.formatValue(setting) === undefined) return;
    const newText = decimalTextFilter(text, { decimals: this.decimalsOf(setting) }).slice(0, maxTextLength);
    this.form.change({ [setting.position]: newText });
  }

  /** A field is left. */
  finishEditing(setting: Setting): void {
    const { range, fallback, position } = setting;
    const enteredText = this.form.changes[position];
    if (typeof enteredText !== 'string') return;
    const isOutOfRange = range && (numberOf(enteredText) < range.min || numberOf(enteredText) > range.max);
    if (isOutOfRange) {
      this.lastErrorTime = performance.now();
      this.toast(t(range.errorText), errorToastDuration);
    }
    this.form.change({
      [position]: isOutOfRange ? fallback : (roundDecimal(enteredText, this.decimalsOf(setting)!) ?? fallback),
    });
  }

  handleSave(): void {
    const { settings, methods } = this.mode;
    for (const setting of settings) this.finishEditing(setting);
    // Where the tap itself takes the focus away, the refusal has come just before it.
    if (!this.isOpen || performance.now() - this.lastErrorTime < errorToastDuration) return;
    if (!this.isLoaded) {
      this.toast(t('SC1000351'));
      return this.loadRecord();
    }
    const record = Object.values(this.form.values);
    for (const setting of settings) {
      const value = record[setting.position];
      if (typeof value === 'string') record[setting.position] = toRawNumber(value, this.decimalsOf(setting)!);
    }
    this.link.command(() => this.link.send(commandText(methods.write, JSON.stringify(record))));
    this.unmount();
    this.navigation.close();
  }
}
