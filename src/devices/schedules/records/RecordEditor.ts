/** What the editors of timers, delays and loops share: the commands that they offer, and the way a change is sent. */
import { Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { recordsOf, text } from '../../../shell/backEnd/records';
import { type ApiResult, type Endpoint, request } from '../../../shell/backEnd/rest';
import { t } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { readList } from '../../kit/lists/readList';
import { calls, type EditorParams } from './record';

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

/** What makes the screen beneath read its records again, and the device's page its count of them. */
const readers = {
  refDingShiList: ['refDingShiList', 'refDingShiGeShuList'],
  refYanShiShiList: ['refYanShiShiList', 'refYanShiGeShuList'],
  refSheBeiXunHuan: ['refSheBeiXunHuan'],
} as const;

export abstract class RecordEditor<Params extends object> extends Screen<EditorParams & Params> {
  readonly commands = watched({
    /** Nothing until the back end has told it. */
    commandList: undefined as DeviceCommand[] | undefined,
    isLost: false,
  });
  protected readonly fenLu = text(this.params.fenLu);
  protected readonly userDeviceBusinessId = text(this.params.deviceBusinessId);
  /** Makes the screen beneath read its records again. */
  protected abstract readonly changed: keyof typeof readers;

  protected override open(): void {
    void this.getCommand();
  }

  getCommand(): Promise<void> {
    const offered = offeredCodes(this.params.productClassifyBusinessId, this.fenLu);
    const businessId = this.userDeviceBusinessId;
    return readList(this, this.commands, calls.getDeviceCommand, { businessId }, result => {
      this.commands.commandList = recordsOf(result, { businessId: text, code: text, name: text }).flatMap(row => {
        const code = offered.find(one => one === row.code);
        return code && row.businessId ? { ...row, code } : [];
      });
    });
  }

  /** Who could not choose a command yet has not chosen to do without one. */
  protected canDoWithout(command: string): boolean {
    if (command || this.commands.commandList) return true;
    this.toast(t('SC10002'));
    return false;
  }

  /**
   * Gives a successful answer. One that comes after the editor has closed only tells the screens beneath, of which the list
   * may have closed too. Unlike `call` it ends also then, so that others can wait for it.
   */
  protected async send(endpoint: Endpoint, values: Record<string, string>): Promise<ApiResult | undefined> {
    const { userDeviceBusinessId, fenLu } = this;
    const answer = await request(endpoint, { ...values, userDeviceBusinessId, fenLu }).catch(() => undefined);
    if (!this.isOpen) return void (answer?.success && readers[this.changed].forEach(event => emit(event)));
    this.toast((answer?.success ? answer.successMsg : answer?.errorMsg)?.[0]);
    return answer?.success ? answer : undefined;
  }

  protected sendAndLeave(endpoint: Endpoint, values: Record<string, string>): Promise<void> {
    return this.order(async () => {
      if (!(await this.send(endpoint, values))) return;
      emit(this.changed);
      this.place.close();
    });
  }
}
