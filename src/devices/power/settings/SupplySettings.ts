/** The settings page of a supply, of a master or of the AC meter. Its record in `pages.ts` says which. */
import { type Place, Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { Schedules } from '../../kit/schedules/Schedules';
import type { Busy } from '../../kit/line/Busy';
import { ProductInfo, type ProductPlan } from '../../kit/settings/ProductInfo';
import type { Rows } from '../../kit/settings/rows';
import type { Upgrades } from '../../kit/settings/Upgrades';
import { isMaster, type SettingsPageParams } from '../params';

export interface Line {
  open(): void;
  busy?: Busy;
  upgrades?: Upgrades;
}

export interface PageRecord<L extends Line> {
  product: ProductPlan;
  line(page: SupplySettings<Line>): L;
  /** Where the back end is not asked for it. */
  modelName?(code: string): string;
  /** It asks how many timers and delays there are. */
  counts?: true;
  deletable?: true;
  rows(page: SupplySettings<L>): Rows;
  /** Takes this record's place when a list of slaves opens the page. */
  forMaster?: PageRecord<L>;
}

export class SupplySettings<L extends Line> extends Screen<SettingsPageParams> {
  readonly record: PageRecord<L>;
  readonly info: ProductInfo;
  readonly schedules: Schedules;
  readonly line: L;

  constructor(place: Place<SettingsPageParams>, record: PageRecord<L>) {
    super(place);
    const { sheBeiBusinessId: businessId = '', macAddress = '' } = this.params;
    this.record = (isMaster(this.params) && record.forMaster) || record;
    this.info = new ProductInfo(this, this.record.product);
    this.schedules = new Schedules(this, { businessId, macAddress });
    this.line = this.record.line(this);
  }

  protected override open() {
    const { record, info, schedules } = this;
    this.line.open();
    if (record.modelName) info.getXingHaoGuJianInfo(record.modelName(info.state.chanPinXingHao));
    else void info.getChanPinXingHao();
    if (!record.counts) return;
    void schedules.getAllDingShi();
    void schedules.getAllYanShi();
    schedules.follow();
  }

  protected override close() {
    emit('refDianYuanParam');
  }

  get rows(): Rows {
    return this.record.rows(this);
  }
}
