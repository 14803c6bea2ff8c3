/** The account's categories: their order, and the way to edit one or add another. */
import { categoriesOf, categoryCalls, isReceived, type UserDeviceClassify } from '../../../accounts/categories';
import { Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { readList } from '../../kit/lists/readList';
import { batchUpdateSort, type SortEntry } from '../calls';

interface Params {
  /** The header's button. */
  navigateCaoZuoPress: () => void;
}

const orderOf = (categories: readonly UserDeviceClassify[]): SortEntry[] =>
  categories.map(({ businessId }, sort) => ({ businessId, sort }));

export class CategoryList extends Screen<Params> {
  state = watched({
    sheBeiFenLeiData: [] as UserDeviceClassify[],
    /** The back end has told them: an account may have none. */
    isTold: false,
    isLost: false,
    /** The rows can be moved, and what is to be saved waits for it. */
    isCaoZuo: false,
    /** What is sent when it is saved. A reload leaves it alone. */
    sortData: [] as SortEntry[],
    /** A row has been moved since the last saving. */
    isShuJuBianGeng: false,
  });

  protected override open() {
    this.place.setParams({ navigateCaoZuoPress: () => this.navigateCaoZuoPress() });
    this.listen('refFenLeiGuanLi', () => void this.getSheBeiFenLei());
    void this.getSheBeiFenLei();
  }

  protected override tellBelow() {
    emit('refGetSheBeiFenLei');
  }

  getSheBeiFenLei(): Promise<void> {
    const ask = (lost: () => void) => this.callToRead(categoryCalls.getAllUserDeviceClassify, {}, lost);
    return readList(this.state, ask, result =>
      Object.assign(this.state, { sheBeiFenLeiData: categoriesOf(result), isTold: true }),
    );
  }

  navigateCaoZuoPress() {
    const isCaoZuo = !this.state.isCaoZuo;
    if (isCaoZuo) this.state.sortData = orderOf(this.state.sheBeiFenLeiData);
    this.state.isCaoZuo = isCaoZuo;
  }

  /** A row was let go; also one that lies where it lay before counts as moved. */
  moved(sheBeiFenLeiData: UserDeviceClassify[]) {
    Object.assign(this.state, { sheBeiFenLeiData, sortData: orderOf(sheBeiFenLeiData), isShuJuBianGeng: true });
  }

  /** The same without dragging, one place up (-1) or down (1). */
  step(businessId: string, by: -1 | 1) {
    const rows = [...this.state.sheBeiFenLeiData];
    const from = rows.findIndex(row => row.businessId === businessId);
    if (!rows[from] || !rows[from + by]) return;
    rows.splice(from + by, 0, ...rows.splice(from, 1));
    this.moved(rows);
  }

  cancel() {
    Object.assign(this.state, { isCaoZuo: false, isShuJuBianGeng: false });
    void this.getSheBeiFenLei();
  }

  save() {
    if (!this.state.isShuJuBianGeng) return this.toast(t('排序未发生变化'));
    this.state.isCaoZuo = false;
    void this.batchUpdateSort(this.state.sortData);
  }

  async batchUpdateSort(order: readonly SortEntry[]) {
    const answer = await this.callToChange(batchUpdateSort(order));
    if (!answer) return;
    this.state.isShuJuBianGeng = false;
    this.toast(answer.successMsg?.[0]);
    await this.getSheBeiFenLei();
  }

  edit(fenLeiData: UserDeviceClassify) {
    if (!isReceived(fenLeiData)) this.place.navigate('FenLeiGuanLiEditAndDeleteScreen', { fenLeiData });
  }

  add() {
    this.place.navigate('FenLeiGuanLiAddScreen');
  }
}
