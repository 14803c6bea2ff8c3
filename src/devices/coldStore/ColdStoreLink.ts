/** The broker connection of a cold store. It keeps the last reported values and sends commands. */
import { type Screen, observableState } from '../../navigation/Screen';
import type { Report } from '../../shell/links/report';
import { formatCommand } from '../kit/link/commandTexts';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { BrokerLink } from '../kit/link/BrokerLink';
import { applyReport } from '../kit/link/setOptimistically';
import { roundDecimal, normalizeDecimal } from '../kit/readings/decimals';
import { isStatusMethod, parseStatus } from './status';
import type { ListPosition, ListName } from './settingFields';

/** Returns the list that a report with this method contains. `undefined` if the app doesn't use the report. */
function findReportedList(method: unknown): ListName | undefined {
  if (method === 'col_set' || method === 'def_set') return method;
  return isStatusMethod(method) ? 'status' : undefined;
}

export class ColdStoreLink {
  readonly state = observableState({
    /** Whether the device is online. `undefined` until the broker reports it. */
    zaiXian: undefined as boolean | undefined,
    status: observableState(parseStatus([])),
  });
  /** The last reported values of each list, by position. */
  readonly reportedLists: Record<ListName, Record<number, unknown>> = {
    status: observableState({}),
    col_set: observableState({}),
    def_set: observableState({}),
  };
  readonly busy: BusyOverlay;
  readonly broker: BrokerLink;
  /** Whether the device has reported its status since it was last offline. */
  private hasReportedStatus = false;

  constructor(
    screen: Screen,
    private readonly mac: string,
  ) {
    this.busy = new BusyOverlay(screen);
    this.broker = new BrokerLink(screen, {
      refreshOn: ['refSheBeiZaiXian'],
      connectQjMqtt: () => {
        // There is no query for the online state, because the broker stores the last message about it and delivers it
        // after the subscription.
        this.broker.subscribe(`returnisonline${mac}`, 0);
        this.broker.subscribe(`PROWT${mac}`, 0);
        this.paramSetWithoutEnable('find', '""');
      },
      needsData: () => !this.hasReportedStatus,
      reportHandlers: {
        [`returnisonline${mac}`]: ({ isOnLine }) => {
          this.state.zaiXian = Boolean(isOnLine);
          if (!isOnLine) this.hasReportedStatus = false;
        },
        [`PROWT${mac}`]: report => this.onReport(report),
      },
      listHandlers: { [`PROWT${mac}`]: () => this.busy.hide() },
    });
  }

  private onReport({ method, param }: Report) {
    const list = findReportedList(method);
    if (list && Array.isArray(param)) this.applyList(list, param);
    this.busy.hide();
  }

  private applyList(list: ListName, values: readonly unknown[]) {
    const valuesByPosition = Object.fromEntries(values.entries());
    applyReport(this.reportedLists[list], valuesByPosition);
    if (list !== 'status') return;
    applyReport(this.state.status, parseStatus(values));
    this.hasReportedStatus = true;
  }

  hasReported(list: ListName): boolean {
    return this.reportedLists[list][0] !== undefined;
  }

  /** Returns the reported number at a position as text. `undefined` if the device hasn't reported a number there. */
  getReportedText({ list, position, decimals }: ListPosition): string | undefined {
    const value = this.reportedLists[list][position];
    return decimals === undefined ? normalizeDecimal(value) : roundDecimal(value, decimals);
  }

  /** Changes a setting of the device. The overlay is shown at once, until the next report. */
  paramSet(method: string, param: string | number): void {
    this.busy.caoZuoZhongEnable();
    this.paramSetWithoutEnable(method, param);
  }

  /**
   * Like `paramSet`, but without the overlay. If the command waits for the broker, it still contains the time of the
   * tap.
   */
  paramSetWithoutEnable(method: string, param: string | number): void {
    const text = formatCommand(method, param);
    this.broker.sendWhenConnected(() => this.broker.publish(`APPWT${this.mac}`, text));
  }
}
