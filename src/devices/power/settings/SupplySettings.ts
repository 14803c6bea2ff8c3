/** The settings page of a supply, of a master or of the AC meter. Its record in `pages.ts` says which. */
import { type ScreenNavigation, Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { Schedules } from '../../kit/schedules/Schedules';
import type { BusyOverlay } from '../../kit/link/BusyOverlay';
import { ProductInfo, type ProductInfoOptions } from '../../kit/settings/ProductInfo';
import type { SettingsRows } from '../../kit/settings/rows';
import type { Upgrades } from '../../kit/settings/Upgrades';
import { isMaster, type SettingsPageParams } from '../params';

export interface SupplySettingsLink {
  open(): void;
  busy?: BusyOverlay;
  upgrades?: Upgrades;
}

export interface PageDefinition<L extends SupplySettingsLink> {
  infoOptions: ProductInfoOptions;
  createLink(page: SupplySettings<SupplySettingsLink>): L;
  /** Where the back end is not asked for it. */
  modelName?(code: string): string;
  /** It asks how many timers and delays there are. */
  loadsTimerCounts?: true;
  deletable?: true;
  rows(page: SupplySettings<L>): SettingsRows;
  /** Takes this record's place when a list of slaves opens the page. */
  forMaster?: PageDefinition<L>;
}

export class SupplySettings<L extends SupplySettingsLink> extends Screen<SettingsPageParams> {
  readonly definition: PageDefinition<L>;
  readonly info: ProductInfo;
  readonly schedules: Schedules;
  readonly link: L;

  constructor(navigation: ScreenNavigation<SettingsPageParams>, definition: PageDefinition<L>) {
    super(navigation);
    const { sheBeiBusinessId: businessId = '', macAddress = '' } = this.params;
    this.definition = (isMaster(this.params) && definition.forMaster) || definition;
    this.info = new ProductInfo(this, this.definition.infoOptions);
    this.schedules = new Schedules(this, { businessId, macAddress });
    this.link = this.definition.createLink(this);
  }

  protected override onOpen() {
    const { definition, info, schedules } = this;
    this.link.open();
    if (definition.modelName) info.getXingHaoGuJianInfo(definition.modelName(info.state.chanPinXingHao));
    else void info.getChanPinXingHao();
    if (!definition.loadsTimerCounts) return;
    void schedules.getAllDingShi();
    void schedules.getAllYanShi();
    schedules.reloadOnChanges();
  }

  protected override onClose() {
    emit('refDianYuanParam');
  }

  get rows(): SettingsRows {
    return this.definition.rows(this);
  }
}
