/**
 * The settings of a supply for battery charging, or for solar cells (MPPT). Reads a record of settings from the supply,
 * lets the user change it, and saves it.
 */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { t, type TextKey } from '../../../shell/i18n';
import type { ConnType } from '../../../shell/links/LanLink';
import type { Report } from '../../../shell/links/report';
import { Draft } from '../../kit/entry/Draft';
import { decimalTextFilter } from '../../kit/entry/numberText';
import { formatCommand } from '../../kit/link/commandTexts';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { SubpageLink, type SubpageLinkOptions } from '../../kit/link/SubpageLink';
import { ReplyMatcher } from '../../kit/link/ReplyMatcher';
import { isRecordStored } from '../../kit/readings/isRecordStored';
import { parseNumber } from '../../kit/readings/parseNumber';
import { formatRawNumber, roundDecimal, toRawNumber } from '../../kit/readings/decimals';
import { getRegisterDecimals } from '../../kit/readings/registers';
import { SupplyUnits } from '../../kit/readings/SupplyUnits';
import type { SupplySubpageParams } from '../params';

/**
 * A number and a switch that belong together. The record contains the number at `position` and the switch right after
 * it.
 */
export interface Setting {
  id: string;
  position: number;
  title?: TextKey;
  label: TextKey;
  unit?: string;
  /**
   * The decimals of the raw number. "current": as many as in a reported current, which depends on the supply's model.
   */
  decimals: number | 'current';
  /** `replacement` replaces an entry that is out of range. */
  range?: { min: number; max: number; errorText: TextKey; replacement: string };
  switchLabel: TextKey;
  noteTitle?: TextKey;
  note: TextKey;
}

const getSwitchPosition = ({ position }: Setting): number => position + 1;

interface ChargingMode {
  /** Names the Bluetooth subscription in console messages. */
  tag: string;
  methods: { read: string; reply: string; write: string };
  settings: Setting[];
  /** Every message from the supply's topic hides the overlay, not only the reply. */
  anyMessageHidesOverlay?: true;
  /**
   * Sends the whole record when saving, even values that the page doesn't show. Otherwise, sends only the values that
   * it shows.
   */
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
        decimals: 'current', switchLabel: 'SHOUSHI开关', note: 'DIANYUANDIANCHI电流提示',
      },
      {
        id: 'threshold', position: 2, title: 'DIANYUANDIANCHI电池自动充电', label: 'DIANYUANDIANCHI电池欠压阈值', unit: 'V',
        decimals: 2, switchLabel: 'SHOUSHI开关', note: 'DIANYUANDIANCHI电压提示',
      },
    ],
  },
  mppt: {
    tag: 'mpptmonitor',
    methods: { read: 'Rmppt', reply: 'mppt', write: 'Wmppt' },
    settings: [
      {
        id: 'ratio', position: 0, label: 'DIANYUANDIANCHIMPPT系数', decimals: 2,
        range: { min: 0.7, max: 1, errorText: 'MPPT提示', replacement: '0.80' }, switchLabel: 'DIANYUANDIANCHIMPPT开关',
        noteTitle: 'DIANYUANDIANCHIMPPT注意事项', note: 'DIANYUANDIANCHIMPPT注意事项内容',
      },
    ],
  },
} satisfies Record<string, ChargingMode>;

/** The longest text in a number field. With more digits, the raw number could become too large to be exact. */
const maxTextLength = 12;
/** How long after a save the record is queried again, in ms. The first reply may still contain the old values. */
const secondQueryDelay = 3000;
/** How long the toast about an invalid entry is visible, in ms. */
const errorToastDuration = 1000;

export class ChargingScreen extends Screen<SupplySubpageParams> {
  /**
   * The record by position. The values are raw numbers, except where the user has entered a number: those stay texts
   * until the form is saved.
   */
  readonly form = new Draft<Readonly<Record<number, unknown>>>([]);
  private readonly state = observableState({
    /** The texts of the fields that the user is editing, by position in the record. */
    typedTexts: {} as Readonly<Record<number, string | undefined>>,
  });
  readonly busy = new BusyOverlay(this);
  private readonly units = new SupplyUnits(this);
  private readonly link: SubpageLink;
  private readonly replyMatcher = new ReplyMatcher(this, () => this.sendQuery());
  /** When an invalid entry was last replaced, as a time of `performance.now()`. */
  private lastErrorTime = -Infinity;
  /**
   * The values that the user wants to save, and those that the supply had before. `undefined` while the overlay belongs
   * to a query.
   */
  private submission?: { record: readonly number[]; previousRecord: readonly number[] };

  constructor(
    navigation: ScreenNavigation<SupplySubpageParams>,
    readonly mode: ChargingMode,
  ) {
    super(navigation);
    const topic = `PROWT${this.params.macAddress}`;
    const hideOverlayOnMessage: SubpageLinkOptions['onMessage'] = ({ destinationName }, content) => {
      if (destinationName === topic && content !== undefined) this.hideUnlessSaving();
    };
    this.link = new SubpageLink(this, 'sidePage', {
      tag: mode.tag,
      connectQjMqtt: () => this.link.broker.subscribe(topic, 0),
      onMessage: mode.anyMessageHidesOverlay ? hideOverlayOnMessage : undefined,
      onReport: (report, transport) => this.applyReport(report, transport),
      onBluetoothSubscribed: () => this.loadRecord(),
    });
  }

  protected override onOpen() {
    this.busy.showWithoutTimeout();
    this.link.open();
    this.link.queryOnConnect(() => {
      if (!this.isLoaded) return this.loadRecord();
      // The record may have changed while the app was disconnected. `form` keeps the user's changes.
      this.replyMatcher.refresh();
    });
  }

  /** Shows the overlay and queries the record until the supply replies. */
  private loadRecord(): void {
    this.submission = undefined;
    this.busy.showWithoutTimeout();
    this.replyMatcher.queryUntilAnswered();
  }

  private get query(): string {
    return formatCommand(this.mode.methods.read, '0');
  }

  private sendQuery(): void {
    this.link.sendWhenConnected(() => this.replyMatcher.sendExpectingReply(() => this.link.send(this.query)));
  }

  /** During a save, the overlay stays until the supply reports the new values. */
  private hideUnlessSaving(): void {
    if (!this.submission) this.busy.hide();
  }

  private applyReport({ method, param }: Report, transport: ConnType): void {
    if (method !== this.mode.methods.reply) return;
    this.hideUnlessSaving();
    if (!Array.isArray(param)) return;
    const { submission, busy } = this;
    const isSaved =
      submission !== undefined && busy.isUserWaiting && isRecordStored(submission, this.parseShownValues(param));
    if (isSaved) {
      busy.hide();
      return this.navigation.close();
    }
    // Without a master, every reply comes from this supply, so also use the replies to other phones' queries. Behind a
    // master, such a reply could come from another slave.
    const hasMaster = Boolean(this.params.addr);
    if (!hasMaster) this.replyMatcher.expectReply();
    const isAccepted = this.replyMatcher.acceptReply(param.join(), transport);
    if (isAccepted) this.form.applyReport(this.parseRecord(param));
  }

  /** Parses the numbers and switches that the page shows. Values that aren't whole numbers become NaN. */
  private parseShownValues(record: readonly unknown[]): number[] {
    const { settings, writesWholeRecord } = this.mode;
    // The record begins with a number and a switch for each setting.
    const shownCount = 2 * settings.length;
    return record.slice(0, shownCount).map((value, position) => {
      const raw = parseNumber(value);
      if (!Number.isSafeInteger(raw)) return NaN;
      const isSwitch = position % 2 === 1;
      // Saved as 0 or 1, even if the supply has reported another number.
      if (isSwitch && !writesWholeRecord) return raw === 1 ? 1 : 0;
      return raw;
    });
  }

  /** Like `parseShownValues`, but keeps the rest of the record if the page writes it back. */
  private parseRecord(record: readonly unknown[]): unknown[] {
    const shownValues = this.parseShownValues(record);
    if (!this.mode.writesWholeRecord) return shownValues;
    const otherValues = record.slice(shownValues.length);
    return [...shownValues, ...otherValues];
  }

  /** The values that the page shows. Until the right reply is known, these are only the user's changes. */
  private get shownValues() {
    return this.replyMatcher.state.isRecordKnown ? this.form.values : this.form.changes;
  }

  /** Whether the record is known and has all values that the page shows. */
  private get isLoaded(): boolean {
    if (!this.replyMatcher.state.isRecordKnown) return false;
    const { reported } = this.form;
    return this.mode.settings.every(
      setting => Number.isInteger(reported[setting.position]) && Number.isInteger(reported[getSwitchPosition(setting)]),
    );
  }

  /** Returns `undefined` while the number of decimals is unknown, because the supply hasn't reported its model. */
  private getDecimals({ decimals }: Setting): number | undefined {
    const { reportedUnits } = this.units;
    if (decimals !== 'current') return decimals;
    return reportedUnits && getRegisterDecimals(reportedUnits, 'current');
  }

  /**
   * Returns the text for a number field. `undefined` while the value or its number of decimals is unknown: the user
   * can't edit the field then.
   */
  formatValue(setting: Setting): string | undefined {
    const decimals = this.getDecimals(setting);
    if (decimals === undefined) return undefined;
    const value = this.state.typedTexts[setting.position] ?? this.shownValues[setting.position];
    // A number that the user has entered is still a text.
    return typeof value === 'string' ? value : formatRawNumber(value, decimals);
  }

  isOn(setting: Setting): boolean | undefined {
    const raw = this.shownValues[getSwitchPosition(setting)];
    return Number.isInteger(raw) ? raw === 1 : undefined;
  }

  toggleSwitch(setting: Setting): void {
    const isOn = this.isOn(setting);
    if (isOn !== undefined) this.form.changeSettings({ [getSwitchPosition(setting)]: isOn ? 0 : 1 });
  }

  /** Runs after each key in the number field. */
  changeText(setting: Setting, text: string): void {
    if (this.formatValue(setting) === undefined) return;
    const newText = decimalTextFilter(text, { decimals: this.getDecimals(setting) }).slice(0, maxTextLength);
    this.setTypedText(setting, newText);
  }

  private setTypedText({ position }: Setting, text: string | undefined): void {
    this.state.typedTexts = { ...this.state.typedTexts, [position]: text };
  }

  /**
   * Runs when the number field loses the focus. Rounds the entry, or replaces it if it is out of range. Without a
   * number, the field returns to its value.
   */
  finishEditing(setting: Setting): void {
    const { range, position } = setting;
    const enteredText = this.state.typedTexts[position];
    this.setTypedText(setting, undefined);
    const entered = parseNumber(enteredText);
    if (Number.isNaN(entered)) return;
    const isOutOfRange = range && (entered < range.min || entered > range.max);
    if (isOutOfRange) {
      this.lastErrorTime = performance.now();
      this.toast(t(range.errorText), errorToastDuration);
    }
    const newText = isOutOfRange ? range.replacement : roundDecimal(enteredText, this.getDecimals(setting)!);
    this.form.changeSettings({ [position]: newText });
  }

  /** Saves the record. The page closes when the supply reports the new values. */
  handleSave(): void {
    for (const setting of this.mode.settings) this.finishEditing(setting);
    // Don't save if an entry was invalid: the user should first see the value that has replaced it. The error may have
    // been shown before this call, because the tap on Save can take the focus from the field.
    const isErrorShown = performance.now() - this.lastErrorTime < errorToastDuration;
    if (!this.isOpen || isErrorShown) return;
    if (!this.isLoaded) {
      this.toast(t('SC1000351'));
      return this.loadRecord();
    }
    const record = this.createRawRecord();
    const submission = {
      record: this.parseShownValues(record),
      previousRecord: this.parseShownValues(Object.values(this.form.reported)),
    };
    this.submission = submission;
    this.busy.showThenSend(this.link, () => {
      this.link.send(formatCommand(this.mode.methods.write, JSON.stringify(record)));
      // A supply may only reply to queries.
      this.link.send(this.query);
      this.runAfter(secondQueryDelay, () => {
        const isStillSaving = this.submission === submission && this.busy.isUserWaiting;
        if (isStillSaving) this.link.send(this.query);
      });
    });
  }

  /** Returns the values of the form as the supply expects them: entered numbers become raw numbers. */
  private createRawRecord(): unknown[] {
    const record = Object.values(this.form.values);
    for (const setting of this.mode.settings) {
      const value = record[setting.position];
      const isEntered = typeof value === 'string';
      if (isEntered) record[setting.position] = toRawNumber(value, this.getDecimals(setting)!);
    }
    return record;
  }
}
