/** The line to a cold store: its three lists as it last reported them, and its commands. */
import { type Screen, watched } from '../../navigation/Screen';
import type { Report } from '../../shell/links/report';
import { commandText } from '../kit/line/texts';
import { Busy } from '../kit/line/Busy';
import { DeviceLink } from '../kit/line/DeviceLink';
import { takeIn } from '../kit/line/turn';
import { rounded, shifted } from '../kit/readings/decimals';
import { isStatus, statusOf } from './status';
import type { Place, Source } from './values';

export class ColdStoreLine {
  readonly state = watched({ zaiXian: false, status: watched(statusOf([])) });
  /** By the place in each list. */
  readonly lists: Record<Source, Record<number, unknown>> = {
    status: watched({}),
    col_set: watched({}),
    def_set: watched({}),
  };
  readonly busy: Busy;
  readonly link: DeviceLink;

  constructor(
    screen: Screen,
    private readonly mac: string,
  ) {
    this.busy = new Busy(screen);
    this.link = new DeviceLink(screen, {
      renewOn: ['refSheBeiZaiXian'],
      connectQjMqtt: () => {
        // Nobody asks whether it is online: the broker has kept its last word on that.
        this.link.subscribe(`returnisonline${mac}`, 0);
        this.link.subscribe(`PROWT${mac}`, 0);
        this.paramSetWithoutEnable('find', '""');
      },
      lacks: () => !this.hasTold('status'),
      reports: {
        [`returnisonline${mac}`]: ({ isOnLine }) => (this.state.zaiXian = Boolean(isOnLine)),
        [`PROWT${mac}`]: report => this.reported(report),
      },
      lists: { [`PROWT${mac}`]: () => this.busy.answered() },
    });
  }

  private reported({ method, param }: Report) {
    const list = method === 'col_set' || method === 'def_set' ? method : isStatus(method) ? 'status' : undefined;
    if (list && Array.isArray(param)) {
      takeIn(this.lists[list], Object.fromEntries(param.entries()));
      if (list === 'status') takeIn(this.state.status, statusOf(param));
    }
    this.busy.answered();
  }

  hasTold(list: Source): boolean {
    return this.lists[list][0] !== undefined;
  }

  /** Nothing where no number has been reported. */
  textAt({ from, at, decimals }: Place): string | undefined {
    const value = this.lists[from][at];
    return decimals === undefined ? shifted(value, 0) : rounded(value, decimals);
  }

  paramSet(method: string, param: string | number): void {
    this.busy.caoZuoZhongEnable();
    this.paramSetWithoutEnable(method, param);
  }

  /** A command that has to wait for the broker keeps the time of its tap. */
  paramSetWithoutEnable(method: string, param: string | number): void {
    const text = commandText(method, param);
    this.link.command(() => this.link.publish(`APPWT${this.mac}`, text));
  }
}
