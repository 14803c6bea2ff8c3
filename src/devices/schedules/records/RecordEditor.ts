/** What the editors of timers, delays and loops share: the commands that they offer, and the way a change is sent. */
import { Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import type { ApiResult, Endpoint } from '../../../shell/rest';
import { settings } from '../../../shell/settings';
import { calls, type EditorParams, fieldOf } from './record';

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

export abstract class RecordEditor<Params extends object> extends Screen<EditorParams & Params> {
  readonly commands = watched({ commandList: [] as DeviceCommand[] });
  protected readonly fenLu = fieldOf(this.params, 'fenLu');
  private readonly userDeviceBusinessId = fieldOf(this.params, 'deviceBusinessId');
  /** Makes the screen beneath read its records again. */
  protected abstract readonly changed: 'refDingShiList' | 'refYanShiShiList' | 'refSheBeiXunHuan';

  protected override open(): void {
    void this.getCommand();
  }

  private async getCommand(): Promise<void> {
    const answer = await this.call(calls.getDeviceCommand, { businessId: this.userDeviceBusinessId });
    if (!Array.isArray(answer?.result)) return;
    const offered = offeredCodes(this.params.productClassifyBusinessId, this.fenLu);
    this.commands.commandList = answer.result.flatMap((row: unknown) => {
      const code = offered.find(one => one === fieldOf(row, 'code'));
      const businessId = fieldOf(row, 'businessId');
      return code && businessId ? { businessId, code, name: fieldOf(row, 'name') } : [];
    });
  }

  /** Gives a successful answer. One that comes after the editor has closed still tells the screen beneath. */
  protected async send(endpoint: Endpoint, values: Record<string, string>): Promise<ApiResult | undefined> {
    const { userDeviceBusinessId, fenLu } = this;
    const answer = await this.call(endpoint, { ...values, userDeviceBusinessId, fenLu }, () => emit(this.changed));
    this.toast(answer?.successMsg?.[0]);
    return answer;
  }

  protected async sendAndLeave(endpoint: Endpoint, values: Record<string, string>): Promise<void> {
    if (!(await this.send(endpoint, values))) return;
    emit(this.changed);
    this.place.close();
  }
}
