/**
 * The base class of the editors for timers, delays and loops. It loads the available commands, and saves the record.
 */
import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { parseRecords, asText } from '../../../shell/backEnd/records';
import { type ApiResult, type Endpoint, request } from '../../../shell/backEnd/rest';
import { t } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { loadList } from '../../kit/lists/loadList';
import {
  endpoints,
  type EditorParams,
  formatFieldsForBackEnd,
  parseDingShiRecord,
  parseDingShiRecords,
} from './record';
import type { RecordKind } from './RecordList';

/** "1": on. "0": off. "2": emergency stop. "3": end of the emergency stop. */
export type CommandCode = '0' | '1' | '2' | '3';

export interface DeviceCommand {
  businessId: string;
  code: CommandCode;
  name: string;
}

const { thermostatClassId, thermostatV2ClassId } = settings.products;
/** The `fenLu` that thermostats use for their emergency stop. */
const emergencyStopChannel = '3';

const getOfferedCommandCodes = (classId: string | undefined, fenLu: string): CommandCode[] =>
  fenLu === emergencyStopChannel && (classId === thermostatClassId || classId === thermostatV2ClassId)
    ? ['2', '3']
    : ['1', '0'];

export abstract class RecordEditor<Params extends object> extends Screen<EditorParams & Params> {
  readonly commands = observableState({
    /** `undefined` until it was loaded. */
    commandList: undefined as DeviceCommand[] | undefined,
    /** Whether the commands could not be loaded. */
    hasLoadingFailed: false,
  });
  /** The channel. Empty for devices without channels. */
  protected readonly fenLu = asText(this.params.fenLu);
  protected readonly userDeviceBusinessId = asText(this.params.deviceBusinessId);
  /** The id of the record. Empty until the back end has stored it. */
  protected businessId = asText(parseDingShiRecord(this.params)?.businessId);
  /** The values when the record was opened or last saved. A different value in the form was changed by the user. */
  private baseline = formatFieldsForBackEnd(parseDingShiRecord(this.params));
  private saveCount = 0;
  /**
   * The first event makes the list below reload. The second makes the device's screen reload the number of records. A
   * loop has no list and needs only one event.
   */
  protected abstract readonly changeEvents: readonly (RecordKind['reloadEvent' | 'countEvent'] | 'refSheBeiXunHuan')[];

  protected override onOpen(): void {
    void this.getCommand();
  }

  /** Loads the commands that the user can choose. */
  getCommand(): Promise<void> {
    const offeredCodes = getOfferedCommandCodes(this.params.productClassifyBusinessId, this.fenLu);
    const isOffered = (command: Record<keyof DeviceCommand, string>): command is DeviceCommand =>
      command.businessId !== '' && offeredCodes.some(code => code === command.code);
    const businessId = this.userDeviceBusinessId;
    return loadList(this, this.commands, endpoints.getDeviceCommand, { businessId }, result => {
      const commands = parseRecords(result, { businessId: asText, code: asText, name: asText });
      this.commands.commandList = commands.filter(isOffered);
    });
  }

  /**
   * Returns `false` and shows a toast if no command is chosen. Without the list of commands, the user can't choose one, so
   * the toast then says that loading it has failed.
   */
  protected validateCommand(command: string): boolean {
    if (command) return true;
    this.toast(t(this.commands.hasLoadingFailed ? 'SC10002' : '请选择要执行的操作'));
    return false;
  }

  /**
   * Like `sendRequest`, but the promise also settles if the editor has closed, so that a save can finish. Resolves to
   * `undefined` if there is no response.
   */
  protected requestEvenIfClosed(endpoint: Endpoint, values: Record<string, string>): Promise<ApiResult | undefined> {
    const { userDeviceBusinessId, fenLu } = this;
    return request(endpoint, { ...values, userDeviceBusinessId, fenLu }).catch(() => undefined);
  }

  /**
   * Sends a change, shows the back end's message, and returns the response if it was successful. If the editor has
   * closed meanwhile, this only emits all `changeEvents` after a success. Usually the list emits the second event when
   * it closes, but it may already have closed before the change.
   */
  protected async sendChange(endpoint: Endpoint, values: Record<string, string>): Promise<ApiResult | undefined> {
    const answer = await this.requestEvenIfClosed(endpoint, values);
    if (!this.isOpen) {
      if (answer?.success) this.changeEvents.forEach(event => emit(event));
      return undefined;
    }
    this.toast((answer?.success ? answer.successMsg : answer?.errorMsg)?.[0]);
    return answer?.success ? answer : undefined;
  }

  /**
   * Saves the record, and closes the editor when the list shows the change. Another phone may have changed the record
   * meanwhile. So this loads it again, and replaces only those `values` that the user has changed.
   * `unconditionalValues` are always sent.
   *
   * If the user has closed the overlay before the end, the editor stays open.
   */
  protected saveAndClose(
    loadEndpoint: Endpoint,
    saveEndpoint: Endpoint,
    values: Record<string, string>,
    unconditionalValues: Record<string, string> = {},
  ): Promise<void> {
    return this.runWithOverlay(async isStillWaiting => {
      const { businessId, baseline } = this;
      const saveNumber = ++this.saveCount;
      const isLatestSave = () => saveNumber === this.saveCount;
      const loadStoredRecord = () => this.requestEvenIfClosed(loadEndpoint, values);
      let storedAnswer = businessId ? await loadStoredRecord() : undefined;
      // The user has closed the overlay. They may have gone back to the list and switched the record off after the back
      // end has read it, so load it again.
      if (storedAnswer?.success && !isStillWaiting()) storedAnswer = await loadStoredRecord();
      // The user has saved again. That save includes these changes.
      if (!isLatestSave()) return;
      if (businessId && !storedAnswer?.success) return this.toast(storedAnswer?.errorMsg?.[0] ?? t('SC10002'));
      const storedRecord = parseDingShiRecords(storedAnswer?.result).find(record => record.businessId === businessId);
      const changes = Object.entries(values).filter(([name, value]) => value !== baseline[name]);
      const sentValues = {
        ...(storedRecord ? formatFieldsForBackEnd(storedRecord) : baseline),
        ...Object.fromEntries(changes),
        ...unconditionalValues,
        businessId,
      };
      // Without a response, we can't know whether the old or the new value is stored. So the next save must also send a
      // value that the user has changed back.
      for (const [name] of changes) delete baseline[name];
      const answer = await this.sendChange(saveEndpoint, sentValues);
      if (!answer) return;
      // If the user has saved again meanwhile, the values of that save count.
      if (isLatestSave()) this.baseline = { ...sentValues, ...values };
      this.businessId ||= asText(parseDingShiRecord(answer.result)?.businessId);
      await Promise.all(emit(this.changeEvents[0]!));
      if (isStillWaiting()) this.navigation.close();
    });
  }
}
