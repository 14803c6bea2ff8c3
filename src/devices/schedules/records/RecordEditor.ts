/** What the editors of timers, delays and loops share: the commands that they offer, and the way a change is sent. */
import { Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { recordsOf, text } from '../../../shell/backEnd/records';
import { type ApiResult, type Endpoint, request } from '../../../shell/backEnd/rest';
import { settings } from '../../../shell/settings';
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
  readonly commands = watched({ commandList: [] as DeviceCommand[] });
  protected readonly fenLu = text(this.params.fenLu);
  protected readonly userDeviceBusinessId = text(this.params.deviceBusinessId);
  /** Makes the screen beneath read its records again. */
  protected abstract readonly changed: keyof typeof readers;

  protected override open(): void {
    void this.getCommand();
  }

  private async getCommand(): Promise<void> {
    const answer = await this.callToRead(calls.getDeviceCommand, { businessId: this.userDeviceBusinessId });
    if (!Array.isArray(answer?.result)) return;
    const offered = offeredCodes(this.params.productClassifyBusinessId, this.fenLu);
    this.commands.commandList = recordsOf(answer.result, { businessId: text, code: text, name: text }).flatMap(row => {
      const code = offered.find(one => one === row.code);
      return code && row.businessId ? { ...row, code } : [];
    });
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

  protected async sendAndLeave(endpoint: Endpoint, values: Record<string, string>): Promise<void> {
    if (!(await this.send(endpoint, values))) return;
    emit(this.changed);
    this.place.close();
  }
}
