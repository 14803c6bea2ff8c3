/** The line to a cold store: its three lists as it last reported them, and its commands. */
import { type Screen, observableState } from '../../navigation/Screen';
import type { Report } from '../../shell/links/report';
import { commandText } from '../kit/link/commandTexts';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { DeviceLink } from '../kit/link/DeviceLink';
import { applyReport } from '../kit/link/setOptimistically';
import { roundDecimal, shiftDecimalPoint } from '../kit/readings/decimals';
import { isStatusMethod, parseStatus } from './status';
import type { ListPosition, ListName } from './values';

export class ColdStoreLink {
  readonly state = observableState({ zaiXian: false, status: observableState(parseStatus([])) });
  /** By the place in each list. */
  readonly lists: Record<ListName, Record<number, unknown>> = {
    status: observableState({}),
    col_set: observableState({}),
    def_set: observableState({}),
  };
  readonly busy: BusyOverlay;
  readonly deviceLink: DeviceLink;

  constructor(
    screen: Screen,
    private readonly mac: string,
  ) {
    this.busy = new BusyOverlay(screen);
    this.deviceLink = new DeviceLink(screen, {
      reconnectOn: ['refSheBeiZaiXian'],
      connectQjMqtt: () => {
        // Nobody asks whether it is online: the broker has kept its last word on that.
        this.deviceLink.subscribe(`returnisonline${mac}`, 0);
        this.deviceLink.subscribe(`PROWT${mac}`, 0);
        this.paramSetWithoutEnable('find', '""');
      },
      needsData: () => !this.hasReported('status'),
      reportHandlers: {
        [`returnisonline${mac}`]: ({ isOnLine }) => (this.state.zaiXian = Boolean(isOnLine)),
        [`PROWT${mac}`]: report => this.onReport(report),
      },
      listHandlers: { [`PROWT${mac}`]: () => this.busy.hide() },
    });
  }

  private onReport({ method, param }: Report) {
    const list = method === 'col_set' || method === 'def_set' ? method : isStatusMethod(method) ? 'status' : undefined;
    if (list && Array.isArray(param)) {
      applyReport(this.lists[list], Object.fromEntries(param.entries()));
      if (list === 'status') applyReport(this.state.status, parseStatus(param));
    }
    this.busy.hide();
  }

  hasReported(list: ListName): boolean {
    return this.lists[list][0] !== undefined;
  }

  /** Nothing where no number has been reported. */
  reportedText({ list, position, decimals }: ListPosition): string | undefined {
    const value = this.lists[list][position];
    return decimals === undefined ? shiftDecimalPoint(value, 0) : roundDecimal(value, decimals);
  }

  paramSet(method: string, param: string | number): void {
    this.busy.caoZuoZhongEnable();
    this.paramSetWithoutEnable(method, param);
  }

  /** A command that has to wait for the broker keeps the time of its tap. */
  paramSetWithoutEnable(method: string, param: string | number): void {
    const text = commandText(method, param);
    this.deviceLink.command(() => this.deviceLink.publish(`APPWT${this.mac}`, text));
  }
}
