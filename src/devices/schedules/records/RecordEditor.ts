/** What the editors of timers, delays and loops share: the commands that they offer, and the way a change is sent. */
import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { parseRecords, asText } from '../../../shell/backEnd/records';
import { type ApiResult, type Endpoint, request } from '../../../shell/backEnd/rest';
import { DateUtils } from '../../../shell/dates';
import { t } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { readList } from '../../kit/lists/readList';
import { endpoints, type DingShiRecord, type EditorParams, parseDingShiRecord, parseDingShiRecords } from './record';
import type { RecordKind } from './RecordList';

/** "1" on, "0" off, "2" emergency stop, "3" its release. */
export type CommandCode = '0' | '1' | '2' | '3';

export interface DeviceCommand {
  businessId: string;
  code: CommandCode;
  name: string;
}

const { thermostatClassId, thermostatV2ClassId } = settings.products;
const emergencyStopChannel = '3';

const offeredCodes = (classId: string | undefined, fenLu: string): CommandCode[] =>
  fenLu === emergencyStopChannel && (classId === thermostatClassId || classId === thermostatV2ClassId)
    ? ['2', '3']
    : ['1', '0'];

/** What stands in a record by itself. */
const sentFields = ['type', 'state', 'xingQi', 'zhiXingCommandBusinessid', 'kaiShiTime', 'zhiXingTime'] as const;
const toSentText = (value: string | number | undefined) =>
  typeof value === 'number' ? DateUtils.formatBjTime(new Date(value)) : asText(value);
const toSentTexts = (record?: DingShiRecord): Record<string, string> =>
  Object.fromEntries(sentFields.map(name => [name, toSentText(record?.[name])]));

export abstract class RecordEditor<Params extends object> extends Screen<EditorParams & Params> {
  readonly commands = observableState({
    /** Nothing until the back end has told it. */
    commandList: undefined as DeviceCommand[] | undefined,
    isLost: false,
  });
  protected readonly fenLu = asText(this.params.fenLu);
  protected readonly userDeviceBusinessId = asText(this.params.deviceBusinessId);
  /** Empty until the back end has the record. */
  protected businessId = asText(parseDingShiRecord(this.params)?.businessId);
  /** The record as it was opened, with the form as last saved: what stands here otherwise was changed here. */
  private baseline = toSentTexts(parseDingShiRecord(this.params));
  private saveCount = 0;
  /** The first makes the screen beneath read its records again, the next the device's page its count of them. */
  protected abstract readonly changeEvents: readonly (RecordKind['reloadOn' | 'countEvent'] | 'refSheBeiXunHuan')[];

  protected override onOpen(): void {
    void this.getCommand();
  }

  getCommand(): Promise<void> {
    const offered = offeredCodes(this.params.productClassifyBusinessId, this.fenLu);
    const businessId = this.userDeviceBusinessId;
    return readList(this, this.commands, endpoints.getDeviceCommand, { businessId }, result => {
      this.commands.commandList = parseRecords(result, { businessId: asText, code: asText, name: asText }).flatMap(
        row => {
          const code = offered.find(one => one === row.code);
          return code && row.businessId ? { ...row, code } : [];
        },
      );
    });
  }

  /** Who could not choose a command has not chosen to do without one. */
  protected checkCommand(command: string): boolean {
    if (command || !this.commands.isLost) return true;
    this.toast(t('SC10002'));
    return false;
  }

  /** Unlike `ask` it ends also when the editor has closed, if without an answer: a save that has begun goes on. */
  protected request(endpoint: Endpoint, values: Record<string, string>): Promise<ApiResult | undefined> {
    const { userDeviceBusinessId, fenLu } = this;
    return request(endpoint, { ...values, userDeviceBusinessId, fenLu }).catch(() => undefined);
  }

  /** Gives a successful answer. One that comes late only tells the screens beneath, of which the list may have closed too. */
  protected async send(endpoint: Endpoint, values: Record<string, string>): Promise<ApiResult | undefined> {
    const answer = await this.request(endpoint, values);
    if (!this.isOpen) return void (answer?.success && this.changeEvents.forEach(event => emit(event)));
    this.toast((answer?.success ? answer.successMsg : answer?.errorMsg)?.[0]);
    return answer?.success ? answer : undefined;
  }

  /**
   * Another phone may have changed what was left alone here; `whole` goes out in any case. Goes back once the list shows it,
   * if that is still awaited.
   */
  protected saveAndClose(
    loadEndpoint: Endpoint,
    saveEndpoint: Endpoint,
    values: Record<string, string>,
    alwaysSent: Record<string, string> = {},
  ): Promise<void> {
    return this.runWithOverlay(async isAwaited => {
      const { businessId, baseline } = this;
      const saveNumber = ++this.saveCount;
      let stored = businessId ? await this.request(loadEndpoint, values) : undefined;
      // Its user may have gone on, and switched it off in the list since the back end has looked.
      if (stored?.success && !isAwaited()) stored = await this.request(loadEndpoint, values);
      // A later Save takes all of the form along.
      if (saveNumber !== this.saveCount) return;
      if (businessId && !stored?.success) return this.toast(stored?.errorMsg?.[0] ?? t('SC10002'));
      const storedRecord = parseDingShiRecords(stored?.result).find(one => one.businessId === businessId);
      const changes = Object.entries(values).filter(([name, value]) => value !== baseline[name]);
      const sent = {
        ...(storedRecord ? toSentTexts(storedRecord) : baseline),
        ...Object.fromEntries(changes),
        ...alwaysSent,
        businessId,
      };
      // Until an answer has come nobody knows which of the two is stored: put back, they go out as well.
      for (const [name] of changes) delete baseline[name];
      const answer = await this.send(saveEndpoint, sent);
      if (!answer) return;
      // Not of a save that a later one is correcting.
      if (saveNumber === this.saveCount) this.baseline = { ...sent, ...values };
      this.businessId ||= asText(parseDingShiRecord(answer.result)?.businessId);
      await Promise.all(emit(this.changeEvents[0]!));
      if (isAwaited()) this.navigation.close();
    });
  }
}
