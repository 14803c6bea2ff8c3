/** Loads the user's device categories, and shows the devices of the selected one. */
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
import { loadLastCategoryId, saveLastCategoryId } from './lastCategory';
import { createSpeakerCategory, type Speakers } from './Speakers';

const getClassifyById = {
  path: '/api/userDevice/getUserDeviceClassifyByClassifyId',
  query: ['classifyId'],
} satisfies Endpoint;

/**
 * What to do when the categories have been loaded:
 * - "init": select the category that was last selected on this phone, or the first one, and load its devices.
 * - "selectClose": reload the devices of the selected category.
 * - "look": keep the devices of the selected category.
 *
 * If the selected category no longer exists, all modes work like "init".
 */
export type ReloadMode = 'init' | 'selectClose' | 'look';

export class Categories {
  readonly state = observableState({
    /** All categories. */
    sheBeiFenLeiData: [] as UserDeviceClassify[],
    /** The id of the selected category. */
    dangQianFenLeiId: '',
    /** The name of the selected category, as it is displayed. */
    dangQianFenLeiName: '',
    /** Whether the panel with all categories is open. */
    isFenLeiXuanZeShow: false,
  });
  /**
   * Whether the user is signed in as a visitor. Visitors have no devices in the back end, only the Bluetooth speakers
   * that are stored on this phone.
   */
  isVisitor = false;
  /** The number of the latest request. Responses to earlier requests are ignored. */
  private latestRequest = 0;

  constructor(
    private readonly screen: Screen,
    private readonly devices: Devices,
    private readonly speakers: Speakers,
  ) {}

  /** Shows the Bluetooth speakers as the only category. */
  async setUpForVisitor(): Promise<void> {
    // A visitor has no categories. This request only serves to open the sign-in screen if the login has expired.
    void this.screen.loadOrShowError(categoryEndpoints.getAllUserDeviceClassify);
    this.isVisitor = true;
    this.setCategories([]);
    await this.selectCategory(createSpeakerCategory());
  }

  /** Shows these categories, followed by the one for Bluetooth speakers. */
  setCategories(categories: UserDeviceClassify[]): UserDeviceClassify[] {
    const allCategories = [...categories, createSpeakerCategory()];
    this.state.sheBeiFenLeiData = allCategories;
    return allCategories;
  }

  /** Ends the search and loads the categories. `mode` says what happens with their devices. */
  async getAllUserDeviceClassify(
    mode: ReloadMode = this.state.dangQianFenLeiId ? 'selectClose' : 'init',
  ): Promise<void> {
    // Not when the response arrives: meanwhile, the user may have started another search.
    this.devices.search.reset();
    // A visitor has no categories to reload, only the stored speakers.
    if (this.isVisitor) return this.speakers.showSpeakers();
    await this.loadCategories(mode);
  }

  private async loadCategories(mode: ReloadMode): Promise<void> {
    const { state } = this;
    const request = ++this.latestRequest;
    const answer = await this.screen.loadWithRetries(
      categoryEndpoints.getAllUserDeviceClassify,
      {},
      { onMissingAnswer: this.devices.showRetryPageIfEmpty },
    );
    if (request !== this.latestRequest) return;
    if (!answer.success || !Array.isArray(answer.result))
      return this.devices.retryAfterError(categoryEndpoints.getAllUserDeviceClassify, answer, () => {
        if (request === this.latestRequest) void this.loadCategories(mode);
      });
    const categories = this.setCategories(parseCategories(answer.result));
    // The selected category may no longer exist. For example, the one for received shares disappears with its last
    // device.
    const keepsSelection =
      mode !== 'init' && categories.some(({ businessId }) => businessId === state.dangQianFenLeiId);
    // There is always a first category: `setCategories` has added the one for Bluetooth speakers.
    if (!keepsSelection) await this.getLocalClassfyStorage(categories[0]!);
    else if (mode !== 'look') await this.reloadDevices();
  }

  /** Selects the category that was last selected on this phone, or `firstCategory` if that one no longer exists. */
  private async getLocalClassfyStorage(firstCategory: UserDeviceClassify): Promise<void> {
    const previousId = this.state.dangQianFenLeiId;
    const request = this.latestRequest;
    // The user may select another category meanwhile.
    const isSelectionUnchanged = () => this.screen.isOpen && this.state.dangQianFenLeiId === previousId;
    const classifyId = await loadLastCategoryId();
    if (classifyId === undefined) return;
    let category = firstCategory;
    if (classifyId === bluetoothGroupId) category = createSpeakerCategory();
    else if (classifyId) {
      const answer = await this.screen.loadWithRetries(
        getClassifyById,
        { classifyId },
        { onMissingAnswer: this.devices.showRetryPageIfEmpty },
      );
      if (!answer.success)
        return this.devices.retryAfterError(getClassifyById, answer, () => {
          if (request === this.latestRequest && isSelectionUnchanged()) void this.getLocalClassfyStorage(firstCategory);
        });
      const [foundCategory] = parseCategories([answer.result]);
      if (foundCategory) category = { businessId: classifyId, name: foundCategory.name };
    }
    if (isSelectionUnchanged()) await this.selectCategory(category);
  }

  /** Selects a category and loads its devices. */
  private selectCategory(category: UserDeviceClassify): Promise<void> {
    this.state.dangQianFenLeiId = category.businessId;
    this.state.dangQianFenLeiName = categoryName(category);
    return this.reloadDevices();
  }

  /** Reloads the devices of the selected category. */
  reloadDevices(): Promise<void> {
    const { dangQianFenLeiId: id } = this.state;
    return id === bluetoothGroupId ? this.speakers.showSpeakers() : this.devices.getAllFenLei(id);
  }

  /** Does nothing if the tab is selected already. */
  handleTabPress(category: UserDeviceClassify): void {
    if (category.businessId !== this.state.dangQianFenLeiId) this.switchToCategory(category);
  }

  /** Shows a category that the user has chosen, and stores it for the next start of the app. */
  switchToCategory(category: UserDeviceClassify): void {
    this.state.isFenLeiXuanZeShow = false;
    liveDevices.requestedDeviceCount = 0;
    this.devices.search.reset();
    this.devices.flatListToTop();
    void saveLastCategoryId(category.businessId);
    void this.selectAndCheckCategory(category);
  }

  /** If the category is empty, it may have been deleted on another phone. Reloads the categories then to find out. */
  private async selectAndCheckCategory(category: UserDeviceClassify): Promise<void> {
    await this.selectCategory(category);
    if (this.devices.isEmpty) await this.getAllUserDeviceClassify('look');
  }

  /**
   * Opens or closes the panel with all categories, unless devices are being loaded. The retry page doesn't count as
   * loading.
   */
  xuanZeFenLeiShow(): void {
    const { isLoadComplete, requestFail } = this.devices.state;
    if (isLoadComplete || requestFail) this.state.isFenLeiXuanZeShow = !this.state.isFenLeiXuanZeShow;
    else this.screen.toast(t('WODESHEBEI请等待设备加载完成后再切换分组'));
  }
}
