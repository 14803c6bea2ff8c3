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
  type DingShiRecord,
  type EditorParams,
  formatFieldsForBackEnd,
  parseDingShiRecord,
  parseDingShiRecords,
  showLoadFailure,
} from './record';
import type { RecordKind } from './RecordList';

/** The codes that the back end uses for the commands of a device. */
export const commandCodes = { off: '0', on: '1', emergencyStop: '2', endOfEmergencyStop: '3' } as const;
export type CommandCode = (typeof commandCodes)[keyof typeof commandCodes];

export interface DeviceCommand {
  businessId: string;
  code: CommandCode;
  name: string;
}

const { thermostatClassId, thermostatV2ClassId } = settings.products;
/** The `fenLu` that thermostats use for their emergency stop. */
const emergencyStopChannel = '3';

function getOfferedCommandCodes(classId: string | undefined, fenLu: string): CommandCode[] {
  const isThermostat = classId === thermostatClassId || classId === thermostatV2ClassId;
  const isForEmergencyStop = isThermostat && fenLu === emergencyStopChannel;
  return isForEmergencyStop
    ? [commandCodes.emergencyStop, commandCodes.endOfEmergencyStop]
    : [commandCodes.on, commandCodes.off];
}

/** Returns whether a stored record has the values that were sent to the endpoint that has created it. */
function hasSentValues(record: DingShiRecord, values: Record<string, string>, { params = [] }: Endpoint): boolean {
  const storedFields = Object.entries(formatFieldsForBackEnd(record));
  const sentFields = storedFields.filter(([name]) => params.includes(name));
  return sentFields.every(([name, value]) => value === values[name]);
}

/** The endpoints for one kind of record. */
interface RecordEndpoints {
  load: Endpoint;
  create: Endpoint;
  update: Endpoint;
}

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
  /** The values when the record was opened or last saved. Shows which values in the form the user has changed. */
  private baseline = formatFieldsForBackEnd(parseDingShiRecord(this.params));
  private saveCount = 0;
  /**
   * The last request to create the record. If its response was lost, the back end may have stored the record although
   * its id is unknown. `undefined` if there was no such request.
   */
  private unconfirmedCreation?: { values: Record<string, string>; end: Promise<unknown> };
  /**
   * The first event makes the list of records reload. The second makes the device's screen reload their number. A loop
   * has no list and needs only one event.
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
   * Returns `false` and shows a toast if no command is chosen. Without the list of commands, the user can't choose one,
   * so the toast then says that loading it has failed.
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

  /** Sends a change and shows its result. Returns the response if it was successful and the editor is still open. */
  protected async sendChange(endpoint: Endpoint, values: Record<string, string>): Promise<ApiResult | undefined> {
    const answer = await this.requestEvenIfClosed(endpoint, values);
    if (!this.isOpen) {
      // Emit the second event too: the list emits it when it closes, but that may have been before the change.
      this.changeEvents.forEach(event => emit(event));
      return undefined;
    }
    const isSuccessful = this.showResult(endpoint, answer);
    if (isSuccessful) return answer;
    // Reload the list: the change may have been stored, or another phone may have deleted the record.
    emit(this.changeEvents[0]!);
    return undefined;
  }

  /**
   * Saves the record, and closes the editor when the list shows the change. If the user has closed the overlay before,
   * the editor stays open.
   *
   * Another phone may have changed the record since the editor was opened. So this loads the record again, and replaces
   * only those `values` that the user has changed. `unconditionalValues` are always sent.
   */
  protected saveAndClose(
    { load, create, update }: RecordEndpoints,
    values: Record<string, string>,
    unconditionalValues: Record<string, string> = {},
  ): Promise<void> {
    return this.runWithOverlay(async isStillWaiting => {
      const saveNumber = ++this.saveCount;
      const isLatestSave = () => saveNumber === this.saveCount;
      await this.unconfirmedCreation?.end;
      const { baseline, unconfirmedCreation } = this;

      // Load the stored record. If the response to its creation was lost, it may be stored although its id is unknown.
      // Without this search, the back end would then have two records.
      const mayBeStored = this.businessId !== '' || unconfirmedCreation !== undefined;
      const loadRecords = () => this.requestEvenIfClosed(load, values);
      let storedAnswer = mayBeStored ? await loadRecords() : undefined;
      // The user has closed the overlay. They may have gone back to the list and switched the record off after the back
      // end has read it, so load it again.
      if (storedAnswer?.success && !isStillWaiting()) storedAnswer = await loadRecords();
      // The user has saved again. That save includes these changes.
      if (!isLatestSave()) return;
      const hasLoadingFailed = mayBeStored && !storedAnswer?.success;
      if (hasLoadingFailed) return showLoadFailure(this, load, storedAnswer);
      const isEditedRecord = (record: DingShiRecord) =>
        this.businessId
          ? record.businessId === this.businessId
          : hasSentValues(record, unconfirmedCreation!.values, create);
      const storedRecord = parseDingShiRecords(storedAnswer?.result).find(isEditedRecord);
      if (!this.businessId) this.businessId = storedRecord?.businessId ?? '';

      // Send the stored values with the user's changes.
      const { businessId } = this;
      const presentValues = storedRecord ? formatFieldsForBackEnd(storedRecord) : baseline;
      const changes = Object.entries(values).filter(([name, value]) => value !== baseline[name]);
      const sentValues = { ...presentValues, ...Object.fromEntries(changes), ...unconditionalValues, businessId };
      // Without a response, we can't know whether the old or the new value is stored. So the next save must also send a
      // value that the user has changed back.
      for (const [name] of changes) delete baseline[name];
      const pendingAnswer = this.sendChange(businessId ? update : create, sentValues);
      if (!businessId) this.unconfirmedCreation = { values: sentValues, end: pendingAnswer };
      const answer = await pendingAnswer;
      if (!answer) return;
      // If the user has saved again meanwhile, the values of that save count.
      if (isLatestSave()) this.baseline = { ...sentValues, ...values };
      if (!this.businessId) this.businessId = asText(parseDingShiRecord(answer.result)?.businessId);
      await Promise.all(emit(this.changeEvents[0]!));
      if (isStillWaiting()) this.navigation.close();
    });
  }
}
