/** The settings page of a power supply, a master or an AC meter. `pages.ts` defines what each of them contains. */
import { type ScreenNavigation, Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { Schedules } from '../../kit/schedules/Schedules';
import type { BusyOverlay } from '../../kit/link/BusyOverlay';
import { ProductInfo, type ProductInfoOptions } from '../../kit/settings/ProductInfo';
import type { SettingsRows } from '../../kit/settings/rows';
import type { Upgrades } from '../../kit/settings/Upgrades';
import { isMasterPage, type SettingsPageParams } from '../params';

export interface SupplySettingsLink {
  open(): void;
  busy?: BusyOverlay;
  upgrades?: Upgrades;
}

export interface PageDefinition<L extends SupplySettingsLink> {
  infoOptions: ProductInfoOptions;
  createLink(page: SupplySettings<SupplySettingsLink>): L;
  /** Returns the name of a model. Without this function, the name is loaded from the back end. */
  getModelName?(code: string): string;
  /** Loads the numbers of timers and delays, which two of the rows show. */
  loadsTimerCounts?: true;
  deletable?: true;
  createRows(page: SupplySettings<L>): SettingsRows;
  /** Replaces this definition if the page was opened from a master's list of slaves. */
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
    const masterDefinition = isMasterPage(this.params) ? definition.forMaster : undefined;
    this.definition = masterDefinition ?? definition;
    this.info = new ProductInfo(this, this.definition.infoOptions);
    this.schedules = new Schedules(this, { businessId, macAddress });
    this.link = this.definition.createLink(this);
  }

  protected override onOpen() {
    const { definition, info, schedules } = this;
    this.link.open();
    // Load the latest firmware version for the model.
    if (definition.getModelName) info.getXingHaoGuJianInfo(definition.getModelName(info.state.chanPinXingHao));
    else void info.getChanPinXingHao();
    if (!definition.loadsTimerCounts) return;
    void schedules.getAllDingShi();
    void schedules.getAllYanShi();
    schedules.reloadOnChanges();
  }

  protected override onClose() {
    // The supply's screen queries its values again.
    emit('refDianYuanParam');
  }

  get rows(): SettingsRows {
    return this.definition.createRows(this);
  }
}
