/** The form in which a data group is read, changed and written back, always over the broker. Its screen brings the texts. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { ConnType } from '../../../shell/links/LanLink';
import type { Report } from '../../../shell/links/report';
import { Draft } from '../entry/Draft';
import { Keypad } from '../entry/Keypad';
import { BusyOverlay } from '../link/BusyOverlay';
import { SubpageLink, type SubpageParams } from '../link/SubpageLink';
import { ReplyMatcher } from '../link/ReplyMatcher';
import { alertIfLost } from '../link/alertIfLost';
import { numberOf } from '../readings/numberOf';
import { isCode } from '../readings/readings';
import type { SupplyValues } from '../readings/registers';
import {
  fieldKeypad,
  type GroupField,
  groupFields,
  type GroupRecord,
  isStored,
  parseGroup,
  type EditableField,
} from './groupRecord';

/**
 * A classic supply refuses a write by a `status` of 0, whatever else it says. The limit of its probe has no row, and goes back
 * as it came.
 */
export const supplyGenerations = {
  classic: { isClassic: true, topics: { read: 'PowerGDRead', write: 'PowerGDWrite', reply: 'PowerGDReturn' } },
  second: { isClassic: false, topics: { read: 'APPWT', write: 'APPWT', reply: 'PROWT' } },
};
export type SupplyGeneration = (typeof supplyGenerations)['classic'];

interface DataGroupFormOptions extends SupplyGeneration {
  /** `model` and "F-C" of the supply that is read; nothing while they are unknown. */
  getUnits(): SupplyValues | undefined;
  /** The text that asks for a group. */
  formatQuery(group: number): string;
  /** The texts that store it. */
  formatCommands(group: number, record: GroupRecord): string[];
  /** What another phone has changed may be meant for one supply alone, or be another's: it is shown before it is written. */
  mustReviewChanges?: () => boolean;
  /** What else is said there. */
  onReport?: (report: Report) => void;
}

export class DataGroupForm {
  readonly state = observableState({
    dangQianShuJuZu: 0,
    /** Raw, by position. Those of the group before stay in sight until the marked one is read. */
    draft: new Draft<Readonly<Record<number, number>>>([]),
  });
  readonly keypad: Keypad;
  /** From Submit until the supply has the group, or refuses it. */
  readonly busy: BusyOverlay;
  private readonly link: SubpageLink;
  private readonly replies: ReplyMatcher;
  /** The last Submit: `record` takes the place of `before`. Whether it still goes on, `busy` tells. */
  private submission: { record: GroupRecord; previousRecord: GroupRecord; isSent?: true } = {
    record: [],
    previousRecord: [],
  };
  private cancelPendingWrite?: () => void;

  constructor(
    private readonly screen: Screen<SubpageParams>,
    readonly options: DataGroupFormOptions,
  ) {
    const { macAddress } = screen.params;
    this.keypad = new Keypad(screen);
    this.busy = new BusyOverlay(screen, { singleTimeout: 'anew', toast: true });
    // The group that is marked when the text goes out.
    this.replies = new ReplyMatcher(screen, () =>
      this.link.command(() => this.publish('read', options.formatQuery(this.state.dangQianShuJuZu))),
    );
    this.link = new SubpageLink(screen, 'dataGroups', {
      tag: 'shujuzumonitor',
      connectQjMqtt: () => this.link.broker.subscribe(options.topics.reply + macAddress, 1),
      onReport: (report, transport) =>
        report['method'] === 'gp_return' ? this.applyReply(report, transport) : options.onReport?.(report),
      // There a reply names no `method`.
      reportHandlers: { [supplyGenerations.classic.topics.reply + macAddress]: report => this.applyReply(report, 1) },
      onBluetoothSubscribed: () => this.replies.read(),
    });
    screen.onFirstShown(() => {
      this.link.open();
      this.link.onConnected(() => this.replies.read(), { needsData: () => !this.isLoaded || this.busy.isUserWaiting });
    });
  }

  private publish(topic: 'read' | 'write', text: string): void {
    this.replies.send(() => {
      this.link.selectSupply();
      this.link.broker.publish(this.options.topics[topic] + this.screen.params.macAddress, text);
    });
  }

  /** What the rows show. A field that is missing here reads "--" and takes no entry. */
  get group(): SupplyValues {
    return parseGroup(Object.values(this.state.draft.values), this.options.getUnits());
  }

  /** The marked group is in sight. */
  get isLoaded(): boolean {
    return this.replies.state.isRead;
  }

  selectGroup(group: number): void {
    this.state.dangQianShuJuZu = group;
    this.state.draft.clearChanges();
    this.replies.read({});
  }

  /** Another supply is meant from now on: nothing of the last one stays in sight. */
  onSupplyChanged(): void {
    this.keypad.close();
    this.state.draft = new Draft([]);
    this.selectGroup(this.state.dangQianShuJuZu);
  }

  openKeypad(field: EditableField): void {
    const { group } = this;
    if (group[field] !== undefined) this.keypad.open(fieldKeypad(group, field, raw => this.setField(field, raw)));
  }

  togglePowerOnState(): void {
    const currentValue = this.group['S-INI'];
    if (currentValue !== undefined) this.setField('S-INI', currentValue === 0 ? 1 : 0);
  }

  private setField(field: GroupField, raw: number): void {
    this.state.draft.change({ [groupFields.indexOf(field)]: raw });
  }

  /** The group goes out whole, and another phone may have changed it since: it is read anew first. */
  xiuGaiShuJuZu(): void {
    const { values, reported } = this.state.draft;
    this.cancelPendingWrite?.();
    this.submission = { record: Object.values(values), previousRecord: Object.values(reported) };
    if (this.isLoaded) this.busy.command(this.link, () => this.replies.read());
    else this.finishSubmit(false);
  }

  applyReply({ param, status }: Report, transport: ConnType): void {
    if (!Array.isArray(param)) return;
    const { submission, options } = this;
    const record = param.map(numberOf);
    const isOwnAnswer = this.replies.acceptAnswer(record.join(), transport);
    if (isOwnAnswer) this.state.draft.applyReport(record);
    if (!this.busy.isUserWaiting) return;
    if (!submission.isSent) return isOwnAnswer ? this.writeUnlessChanged(record) : undefined;
    const isRefused = options.isClassic && isCode(status, 0);
    const isStoredNow = !isRefused && isStored(submission, record);
    if (isOwnAnswer || isRefused || isStoredNow) this.finishSubmit(isStoredNow);
  }

  private writeUnlessChanged(reported: GroupRecord): void {
    const hasChanged = reported.join() !== this.submission.previousRecord.join();
    this.cancelPendingWrite?.();
    // News may be another group, which somebody else has asked for. Then a second answer follows, or none if the own one was
    // lost: so news has to come anew.
    this.cancelPendingWrite = this.screen.delayCommand(hasChanged ? 3000 : 0, () => {
      if (!this.isLoaded || !this.busy.isUserWaiting) return;
      if (!hasChanged) return this.write();
      this.submission.previousRecord = reported;
      this.replies.read();
    });
  }

  private write(): void {
    const { options, submission } = this;
    const { dangQianShuJuZu: group, draft } = this.state;
    const record = Object.values(draft.values);
    if (options.mustReviewChanges?.() && record.join() !== submission.record.join()) return this.finishSubmit(false);
    if (!record.length || !record.every(Number.isSafeInteger) || !options.formatCommands(group, record).length)
      return this.finishSubmit(false);
    const sentSubmission = (this.submission = { record, previousRecord: Object.values(draft.reported), isSent: true });
    this.replies.expectReply(sentSubmission, answer => isStored(sentSubmission, answer.split(',').map(Number)));
    const sendCommands = () => {
      for (const command of options.formatCommands(group, record)) this.publish('write', command);
      this.publish('read', options.formatQuery(group));
    };
    alertIfLost(() => draft.send(() => this.busy.command(this.link, sendCommands)));
  }

  private finishSubmit(isSuccess: boolean): void {
    this.busy.hide();
    this.screen.toast(t(isSuccess ? 'SC1000349' : 'SC1000351'));
  }
}
