/**
 * The form for a data group, one of the ten presets that a power supply stores. The form reads the group from the
 * supply, lets the user change it, and writes it back. All messages go over the broker. The screen provides their
 * texts.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { type ConnType, transports } from '../../../shell/links/LanLink';
import type { Report } from '../../../shell/links/report';
import { askToConfirm } from '../entry/askToConfirm';
import { Draft } from '../entry/Draft';
import { Keypad } from '../entry/Keypad';
import { BusyOverlay } from '../link/BusyOverlay';
import { SubpageLink, type SubpageParams } from '../link/SubpageLink';
import { ReplyMatcher } from '../link/ReplyMatcher';
import { alertIfLost } from '../link/alertIfLost';
import { isRecordStored } from '../readings/isRecordStored';
import { parseNumber } from '../readings/parseNumber';
import { equalsCode } from '../readings/readings';
import type { SupplyValues } from '../readings/registers';
import { convertLimit } from '../readings/temperatureUnits';
import {
  createGroupFieldKeypad,
  type GroupField,
  groupFields,
  type GroupRecord,
  parseGroup,
  type EditableField,
} from './groupRecord';

/**
 * The two generations of power supplies. If a classic supply rejects a write, it reports the `status` 0. Other supplies
 * don't report this. The form of a classic supply has no row for the temperature limit of the probe (S-ETP), which is
 * written back unchanged.
 */
export const supplyGenerations = {
  classic: { isClassic: true, topics: { read: 'PowerGDRead', write: 'PowerGDWrite', reply: 'PowerGDReturn' } },
  second: { isClassic: false, topics: { read: 'APPWT', write: 'APPWT', reply: 'PROWT' } },
};
export type SupplyGeneration = (typeof supplyGenerations)['classic'];

interface DataGroupFormOptions extends SupplyGeneration {
  /** Returns the supply's model and temperature unit ("F-C"), or `undefined` until the supply reports them. */
  getUnits(): SupplyValues | undefined;
  /** Returns the query for a data group. */
  formatQuery(group: number): string;
  /** Returns the commands that write a data group. Empty if it can't be written at the moment. */
  formatCommands(group: number, record: GroupRecord): string[];
  /**
   * Whether Submit fails if the supply's values differ from those that the user saw, so that the user can check the new
   * values first. Otherwise, Submit applies the user's changes to the new values.
   */
  mustReviewChanges?: () => boolean;
  /** Runs for reports that don't contain a data group. */
  onReport?: (report: Report) => void;
}

interface Submission {
  /** The values to write. */
  record: GroupRecord;
  /** The values that the supply had before. */
  previousRecord: GroupRecord;
  /** Set once the commands were sent. */
  isSent?: true;
}

export class DataGroupForm {
  readonly state = observableState({
    /** The number of the selected data group. */
    dangQianShuJuZu: 0,
    /**
     * The raw values of the group, by position. After a change of the group, the old values stay until the new ones
     * arrive.
     */
    draft: new Draft<Readonly<Record<number, number>>>([]),
  });
  readonly keypad: Keypad;
  /** Blocks the screen after a tap on Submit, until the supply has stored or rejected the data group. */
  readonly busy: BusyOverlay;
  private readonly link: SubpageLink;
  private readonly replies: ReplyMatcher;
  /** The last submission. It is in progress while `busy` shows the overlay. */
  private submission: Submission = { record: [], previousRecord: [] };
  private cancelPendingWrite?: () => void;

  constructor(
    private readonly screen: Screen<SubpageParams>,
    readonly options: DataGroupFormOptions,
  ) {
    const { macAddress } = screen.params;
    this.keypad = new Keypad(screen);
    this.busy = new BusyOverlay(screen);
    // Create the query inside the callback, because the user may select another group while the query waits for a
    // reconnect.
    this.replies = new ReplyMatcher(screen, () =>
      this.link.sendWhenConnected(() => this.publishToDevice('read', options.formatQuery(this.state.dangQianShuJuZu))),
    );
    this.link = new SubpageLink(screen, 'dataGroups', {
      tag: 'shujuzumonitor',
      connectQjMqtt: () => this.link.broker.subscribe(options.topics.reply + macAddress, 1),
      onReport: (report, transport) => {
        if (report['method'] === 'gp_return') this.applyReply(report, transport);
        else options.onReport?.(report);
      },
      // Replies on this topic have no `method`.
      reportHandlers: {
        [supplyGenerations.classic.topics.reply + macAddress]: report => this.applyReply(report, transports.broker),
      },
      onBluetoothSubscribed: () => this.replies.queryUntilAnswered(),
    });
    screen.onFirstShown(() => {
      screen.addCleanup(
        screen.navigation.onGoBack(goBack => {
          const mustAsk = this.hasUnsavedChanges;
          if (mustAsk) this.confirmDiscarding(goBack);
          // `true` keeps the screen open until the user has answered.
          return mustAsk;
        }),
      );
      this.link.open();
      // After a reconnect, the group may be outdated, so read it again. `draft` keeps what the user has changed.
      this.link.queryOnConnect(() => {
        if (this.isLoaded && !this.busy.isUserWaiting) this.replies.refresh();
        else this.replies.queryUntilAnswered();
      });
    });
  }

  private publishToDevice(topic: 'read' | 'write', text: string): void {
    this.replies.sendExpectingReply(() => {
      this.link.selectSupply();
      this.link.broker.publish(this.options.topics[topic] + this.screen.params.macAddress, text);
    });
  }

  /** The values that the form shows. Missing values are shown as "--" and can't be edited. */
  get group(): SupplyValues {
    return parseGroup(Object.values(this.state.draft.values), this.options.getUnits());
  }

  /** Whether the form shows the selected group, and not the previous one. */
  get isLoaded(): boolean {
    return this.replies.state.isRecordKnown;
  }

  /** Whether the group would change if the user tapped Submit. */
  private get hasUnsavedChanges(): boolean {
    const { values, reported } = this.state.draft;
    return Object.values(values).join() !== Object.values(reported).join();
  }

  /**
   * Runs `proceed`, which discards what the user has changed in the group. If there are changes, asks the user first.
   * Call this method before anything that leaves the group.
   */
  confirmDiscarding(proceed: () => void): void {
    if (this.hasUnsavedChanges) askToConfirm(this.screen, t('数据组未保存'), proceed);
    else proceed();
  }

  selectGroup(group: number): void {
    this.confirmDiscarding(() => this.loadGroup(group));
  }

  private loadGroup(group: number): void {
    this.state.dangQianShuJuZu = group;
    this.state.draft.clearChanges();
    this.replies.queryUntilAnswered({ isNewRecord: true });
  }

  /**
   * Call this when the screen has switched to another supply. Clears the form, and reads the selected group from that
   * supply.
   */
  resetForNewSupply(): void {
    this.keypad.close();
    this.state.draft = new Draft([]);
    this.loadGroup(this.state.dangQianShuJuZu);
  }

  /**
   * Call this when somebody has changed the supply's temperature unit. Converts the limits that the user has typed, and
   * reads the group again, because the supply has converted it too.
   */
  handleUnitChange(): void {
    const unit = this.options.getUnits()?.['F-C'] === 0 ? 'C' : 'F';
    for (const field of ['S-OTP', 'S-ETP'] as const) {
      const typedLimit = this.state.draft.changes[groupFields.indexOf(field)];
      if (typedLimit !== undefined) this.setField(field, convertLimit(typedLimit, unit));
    }
    this.replies.queryUntilAnswered();
  }

  /** Opens the keypad to change a value of the group. Does nothing if the value isn't known yet. */
  openKeypad(field: EditableField): void {
    if (this.group[field] !== undefined)
      this.keypad.open(() => createGroupFieldKeypad(this.group, field, raw => this.setField(field, raw)));
  }

  togglePowerOnState(): void {
    const currentValue = this.group['S-INI'];
    if (currentValue !== undefined) this.setField('S-INI', currentValue === 0 ? 1 : 0);
  }

  private setField(field: GroupField, raw: number): void {
    this.state.draft.changeSettings({ [groupFields.indexOf(field)]: raw });
  }

  /**
   * Submits the data group. The commands replace all of its values, so the form first reads the group again, in case
   * another phone has changed it.
   */
  xiuGaiShuJuZu(): void {
    const { values, reported } = this.state.draft;
    this.cancelPendingWrite?.();
    this.submission = { record: Object.values(values), previousRecord: Object.values(reported) };
    if (this.isLoaded) this.busy.showThenSend(this.link, () => this.replies.queryUntilAnswered());
    else this.finishSubmit({ isSuccess: false });
  }

  /** Handles a reply with a data group, and continues the submission. The reply can belong to another phone's query. */
  applyReply({ param, status }: Report, transport: ConnType): void {
    if (!Array.isArray(param)) return;
    const { submission, options } = this;
    const record = param.map(parseNumber);
    const isOwnReply = this.replies.acceptReply(record.join(), transport);
    if (isOwnReply) this.state.draft.applyReport(record);
    if (!this.busy.isUserWaiting) return;
    if (!submission.isSent) {
      if (isOwnReply) this.writeGroupUnlessChanged(record);
      return;
    }
    const isRejected = options.isClassic && equalsCode(status, 0);
    const isStored = !isRejected && isRecordStored(submission, record);
    // A reply to another phone's query doesn't end the submission, unless it contains the submitted values.
    if (isOwnReply || isRejected || isStored) this.finishSubmit({ isSuccess: isStored });
  }

  /** Writes the group if its values are still the same as before the submission. Otherwise, reads them once more. */
  private writeGroupUnlessChanged(reported: GroupRecord): void {
    const hasChanged = reported.join() !== this.submission.previousRecord.join();
    this.cancelPendingWrite?.();
    // If the values differ from those before the submission, the reply may contain another group, which another phone
    // has queried. So wait for further replies, then read the group again, and write it only if the same values arrive
    // a second time.
    const delay = hasChanged ? 3000 : 0;
    this.cancelPendingWrite = this.screen.delayCommand(delay, () => {
      if (!this.isLoaded || !this.busy.isUserWaiting) return;
      if (!hasChanged) return this.writeGroup();
      this.submission.previousRecord = reported;
      this.replies.queryUntilAnswered();
    });
  }

  /** Writes the group with the user's changes, unless the user has to check its new values first. */
  private writeGroup(): void {
    const { options, submission } = this;
    const { dangQianShuJuZu: group, draft } = this.state;
    const record = Object.values(draft.values);
    const differsFromSubmission = record.join() !== submission.record.join();
    const mustReview = options.mustReviewChanges?.() && differsFromSubmission;
    if (mustReview) return this.finishSubmit({ isSuccess: false });
    const isComplete = record.length > 0 && record.every(Number.isSafeInteger);
    const canBeWritten = isComplete && options.formatCommands(group, record).length > 0;
    if (!canBeWritten) return this.finishSubmit({ isSuccess: false });
    this.sendRecord(group, record);
  }

  /**
   * Sends the commands that write the group, and a query, whose reply shows whether the supply has stored the values.
   */
  private sendRecord(group: number, record: GroupRecord): void {
    const { options } = this;
    const { draft } = this.state;
    const submission: Submission = { record, previousRecord: Object.values(draft.reported), isSent: true };
    this.submission = submission;
    this.replies.expectReply({
      isNewRecord: true,
      isExpected: reply => isRecordStored(submission, reply.split(',').map(Number)),
    });
    const sendCommands = () => {
      for (const command of options.formatCommands(group, record)) this.publishToDevice('write', command);
      this.publishToDevice('read', options.formatQuery(group));
    };
    alertIfLost(() => draft.sendChanges(() => this.busy.showThenSend(this.link, sendCommands)));
  }

  /** Hides the overlay, and shows the result as a toast. */
  private finishSubmit({ isSuccess }: { isSuccess: boolean }): void {
    this.busy.hide();
    this.screen.toast(t(isSuccess ? 'SC1000349' : 'SC1000351'));
  }
}
