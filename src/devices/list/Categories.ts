/** The categories: which there are, which one is shown, and the panel with all of them. */
import {
  categoriesOf,
  categoryCalls,
  categoryName,
  localGroupId,
  type UserDeviceClassify,
} from '../../accounts/categories';
import { type Screen, watched } from '../../navigation/Screen';
import type { Endpoint } from '../../shell/backEnd/rest';
import { t } from '../../shell/i18n';
import type { Devices } from './Devices';
import { live } from './live';
import { lastCategory, saveLastCategory } from './memory';
import { localGroup, type Speakers } from './Speakers';

const getClassifyById = {
  path: '/api/userDevice/getUserDeviceClassifyByClassifyId',
  query: ['classifyId'],
} satisfies Endpoint;

/** "init" chooses a category, the last one or the first; "selectClose" stays where the user is, "look" also with the devices. */
export type Mode = 'init' | 'selectClose' | 'look';

export class Categories {
  readonly state = watched({
    sheBeiFenLeiData: [] as UserDeviceClassify[],
    dangQianFenLeiId: '',
    dangQianFenLeiName: '',
    isFenLeiXuanZeShow: false,
  });
  /** A visitor has nothing but what this phone knows. */
  isVisitor = false;
  /** The newest request: what an older one brings is no longer wanted. */
  private newest = 0;

  constructor(
    private readonly screen: Screen,
    private readonly devices: Devices,
    private readonly speakers: Speakers,
  ) {}

  async beginAsVisitor(): Promise<void> {
    // Only to see whether the sign-in still holds.
    void this.screen.call(categoryCalls.getAllUserDeviceClassify);
    this.isVisitor = true;
    this.came([]);
    await this.select(localGroup());
  }

  came(categories: UserDeviceClassify[]): UserDeviceClassify[] {
    return (this.state.sheBeiFenLeiData = [...categories, localGroup()]);
  }

  /** Whatever may have changed of them and their devices. */
  async getAllUserDeviceClassify(mode: Mode = this.state.dangQianFenLeiId ? 'selectClose' : 'init'): Promise<void> {
    const { state } = this;
    // What a visitor has may have changed too, but the back end knows nothing of it.
    if (this.isVisitor) return this.speakers.showLocalGroup();
    const request = ++this.newest;
    const answer = await this.screen.askToRead(categoryCalls.getAllUserDeviceClassify, {}, this.devices.lose);
    if (request !== this.newest) return;
    if (!answer.success) return this.screen.refused(categoryCalls.getAllUserDeviceClassify, answer);
    if (!Array.isArray(answer.result)) return this.devices.lose();
    const all = this.came(categoriesOf(answer.result));
    // A category may have gone: that of received devices does with the last of them.
    const stays = mode !== 'init' && all.some(({ businessId }) => businessId === state.dangQianFenLeiId);
    if (!stays) await this.getLocalClassfyStorage(all[0]!);
    else if (mode !== 'look') await this.showDevices();
  }

  /** Back to the category that the user last chose, while there is one. */
  private async getLocalClassfyStorage(first: UserDeviceClassify): Promise<void> {
    const before = this.state.dangQianFenLeiId;
    const classifyId = await lastCategory();
    if (classifyId === undefined) return;
    let category = first;
    if (classifyId === localGroupId) category = localGroup();
    else if (classifyId) {
      const answer = await this.screen.callToRead(getClassifyById, { classifyId }, this.devices.lose);
      if (!answer) return;
      const [found] = categoriesOf([answer.result]);
      if (found) category = { businessId: classifyId, name: found.name };
    }
    // The user may have chosen meanwhile.
    if (this.screen.isOpen && this.state.dangQianFenLeiId === before) await this.select(category);
  }

  private select(category: UserDeviceClassify): Promise<void> {
    this.state.dangQianFenLeiId = category.businessId;
    this.state.dangQianFenLeiName = categoryName(category);
    return this.showDevices();
  }

  /** The devices of the chosen category anew. */
  showDevices(): Promise<void> {
    const { dangQianFenLeiId: id } = this.state;
    return id === localGroupId ? this.speakers.showLocalGroup() : this.devices.getAllFenLei(id);
  }

  /** The strip knows the selected category by its name, and leaves it alone. */
  tap(category: UserDeviceClassify): void {
    if (categoryName(category) !== this.state.dangQianFenLeiName) this.choose(category);
  }

  choose(category: UserDeviceClassify): void {
    this.state.isFenLeiXuanZeShow = false;
    live.requestedDeviceCount = 0;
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
