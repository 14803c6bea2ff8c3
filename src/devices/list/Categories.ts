/** The categories: which there are, which one is shown, and the panel with all of them. */
import {
  parseCategories,
  categoryEndpoints,
  categoryName,
  bluetoothGroupId,
  type UserDeviceClassify,
} from '../../accounts/categories';
import { type Screen, observableState } from '../../navigation/Screen';
import type { Endpoint } from '../../shell/backEnd/rest';
import { t } from '../../shell/i18n';
import type { Devices } from './Devices';
import { liveDevices } from './liveDevices';
import { loadLastCategory, saveLastCategory } from './memory';
import { createSpeakerCategory, type Speakers } from './Speakers';

const getClassifyById = {
  path: '/api/userDevice/getUserDeviceClassifyByClassifyId',
  query: ['classifyId'],
} satisfies Endpoint;

/** "init" chooses a category, the last one or the first; "selectClose" stays where the user is, "look" also with the devices. */
export type ReloadMode = 'init' | 'selectClose' | 'look';

export class Categories {
  readonly state = observableState({
    sheBeiFenLeiData: [] as UserDeviceClassify[],
    dangQianFenLeiId: '',
    dangQianFenLeiName: '',
    isFenLeiXuanZeShow: false,
  });
  /** A visitor has nothing but what this phone knows. */
  isVisitor = false;
  /** The newest request: what an older one brings is no longer wanted. */
  private latestRequest = 0;

  constructor(
    private readonly screen: Screen,
    private readonly devices: Devices,
    private readonly speakers: Speakers,
  ) {}

  async openAsVisitor(): Promise<void> {
    // Only to see whether the sign-in still holds.
    void this.screen.requestOrShowRefusal(categoryEndpoints.getAllUserDeviceClassify);
    this.isVisitor = true;
    this.setCategories([]);
    await this.select(createSpeakerCategory());
  }

  setCategories(categories: UserDeviceClassify[]): UserDeviceClassify[] {
    return (this.state.sheBeiFenLeiData = [...categories, createSpeakerCategory()]);
  }

  /** Whatever may have changed of them and their devices. */
  async getAllUserDeviceClassify(
    mode: ReloadMode = this.state.dangQianFenLeiId ? 'selectClose' : 'init',
  ): Promise<void> {
    const { state } = this;
    // What a visitor has may have changed too, but the back end knows nothing of it.
    if (this.isVisitor) return this.speakers.showLocalGroup();
    const request = ++this.latestRequest;
    const answer = await this.screen.loadAnswer(
      categoryEndpoints.getAllUserDeviceClassify,
      {},
      this.devices.showRetryPageIfEmpty,
    );
    if (request !== this.latestRequest) return;
    if (!answer.success) return this.screen.showRefusal(categoryEndpoints.getAllUserDeviceClassify, answer);
    if (!Array.isArray(answer.result)) return this.devices.showRetryPageIfEmpty();
    const categories = this.setCategories(parseCategories(answer.result));
    // A category may have gone: that of received devices does with the last of them.
    const isStillThere = mode !== 'init' && categories.some(({ businessId }) => businessId === state.dangQianFenLeiId);
    if (!isStillThere) await this.getLocalClassfyStorage(categories[0]!);
    else if (mode !== 'look') await this.showDevices();
  }

  /** Back to the category that the user last chose, while there is one. */
  private async getLocalClassfyStorage(firstCategory: UserDeviceClassify): Promise<void> {
    const previousId = this.state.dangQianFenLeiId;
    const classifyId = await loadLastCategory();
    if (classifyId === undefined) return;
    let category = firstCategory;
    if (classifyId === bluetoothGroupId) category = createSpeakerCategory();
    else if (classifyId) {
      const answer = await this.screen.loadOrShowRefusal(
        getClassifyById,
        { classifyId },
        this.devices.showRetryPageIfEmpty,
      );
      if (!answer) return;
      const [foundCategory] = parseCategories([answer.result]);
      if (foundCategory) category = { businessId: classifyId, name: foundCategory.name };
    }
    // The user may have chosen meanwhile.
    if (this.screen.isOpen && this.state.dangQianFenLeiId === previousId) await this.select(category);
  }

  private select(category: UserDeviceClassify): Promise<void> {
    this.state.dangQianFenLeiId = category.businessId;
    this.state.dangQianFenLeiName = categoryName(category);
    return this.showDevices();
  }

  /** The devices of the chosen category anew. */
  showDevices(): Promise<void> {
    const { dangQianFenLeiId: id } = this.state;
    return id === bluetoothGroupId ? this.speakers.showLocalGroup() : this.devices.getAllFenLei(id);
  }

  /** The strip knows the selected category by its name, and leaves it alone. */
  selectFromStrip(category: UserDeviceClassify): void {
    if (categoryName(category) !== this.state.dangQianFenLeiName) this.choose(category);
  }

  choose(category: UserDeviceClassify): void {
    this.state.isFenLeiXuanZeShow = false;
    liveDevices.requestedDeviceCount = 0;
    this.devices.flatListToTop();
    void saveLastCategory(category.businessId);
    // One that holds nothing may be gone: another phone has deleted it.
    void this.select(category).then(() => void (this.devices.isEmpty && this.getAllUserDeviceClassify('look')));
  }

  xuanZeFenLeiShow(): void {
    if (this.devices.state.isLoadComplete) this.state.isFenLeiXuanZeShow = !this.state.isFenLeiXuanZeShow;
    else this.screen.toast(t('WODESHEBEI请等待设备加载完成后再切换分组'));
  }
}
