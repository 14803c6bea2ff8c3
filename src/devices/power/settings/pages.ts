/** The five settings pages: each is its line, its labels and its rows. */
import { emit } from '../../../shell/events';
import { settings } from '../../../shell/settings';
import { dataExportRow, frequencyRow, operationLogRow, recordsRow, timerRows } from '../../kit/settings/links';
import type { ProductPlan } from '../../kit/settings/ProductInfo';
import { type Rows, section } from '../../kit/settings/rows';
import { exportRows } from '../exportRows';
import { FrontLine } from './FrontLine';
import { ModuleLine } from './ModuleLine';
import type { Line, PageRecord, SupplySettings } from './SupplySettings';

type Page = SupplySettings<Line>;

const labels = { model: 'DIANYUAN电源型号', firmware: 'DIANYUAN电源固件版本' } as const;
const product: ProductPlan = { labels, codes: 'every', model: 'always' };

const exporting = ({ info, params }: Page) =>
  dataExportRow(() => void exportRows(info.nickName, params.daoChuData ?? []));

const log = (page: Page, more?: object) => operationLogRow(page, 'SheBeiCaoZuoJiDianQiRiZhiScreen', more);
const logByAddress = (page: Page) => log(page, { addValue: page.params.addValue ?? null });

function records(page: Page) {
  const { sheBeiBusinessId, productBusinessId } = page.params;
  return recordsRow(page, 'SheBeiCaoZuoDianYuanRiZhiScreen', { sheBeiBusinessId, productBusinessId });
}

// The second generation

const firmwareOnOwnScreen = ({ info, params, place }: Page) =>
  info.firmwareRow(() => {
    const { chanPinGuJianVersion, lastGuJianBanBen, xiaZaiDiZhi } = info.state;
    const { macAddress, chanPinXingHao } = params;
    const { nickName } = info;
    const handedOver = { macAddress, nickName, chanPinGuJianVersion, lastGuJianBanBen, chanPinXingHao, xiaZaiDiZhi };
    place.navigate('DianYuanFirmwareUpgradeScreen', handedOver);
  });

/** A master measures nothing itself: it has no model, no frequency and no records. */
function secondRows(page: SupplySettings<FrontLine>, measures: boolean): Rows {
  const { info, line } = page;
  return [
    section('DIANYUAN产品信息'),
    info.nameRow(),
    info.wifiRow(() => info.openWifiUpgrade()),
    measures && info.modelRow(),
    firmwareOnOwnScreen(page),
    info.ipRow(),
    section('DIANYUAN产品设置'),
    line.zoneRow(),
    line.cityRow(),
    exporting(page),
    line.noticeRow(),
    line.sliderRow('backlightValue'),
    line.sliderRow('sleepTimeValue'),
    logByAddress(page),
    measures && frequencyRow(page, 'SheBeiCaoZuoDianYuanAliSlsPinCi2Screen'),
    measures && records(page),
    line.bluetoothRow(),
  ];
}

const secondProduct: ProductPlan = { ...product, quiet: ['model'], deleted: () => emit('refDianYuanParam') };
const frontLine = (page: Page) => new FrontLine(page);

const master: PageRecord<FrontLine> = {
  product: { ...secondProduct, labels: { ...labels, wifi: '主机固件版本' } },
  line: frontLine,
  deletable: true,
  rows: page => secondRows(page, false),
};

const second: PageRecord<FrontLine> = {
  product: secondProduct,
  line: frontLine,
  deletable: true,
  rows: page => secondRows(page, true),
  forMaster: master,
};

const slave: PageRecord<FrontLine> = {
  product: secondProduct,
  line: frontLine,
  counts: true,
  rows: page => [section('DIANYUAN产品信息'), page.info.modelRow(), firmwareOnOwnScreen(page), logByAddress(page)],
};

// The first generation's Wi-Fi module

const moduleInfo = ({ info, line }: SupplySettings<ModuleLine>): Rows => [
  section('DIANYUAN产品信息'),
  info.nameRow(),
  info.wifiWarning(),
  line.upgrades.wifiRow(),
  info.modelRow(),
  line.upgrades.firmwareRow(),
  section('DIANYUAN产品设置'),
];

/** An older firmware of the module knows none of these. */
function cloudRows(page: SupplySettings<ModuleLine>, afterNotice?: Rows[number]): Rows {
  if (page.info.state.guJianVersion < 'V1.1.0') return [];
  return [
    page.line.module.noticeRow(),
    afterNotice,
    log(page),
    frequencyRow(page, 'SheBeiCaoZuoDianYuanAliSlsPinCiScreen'),
    records(page),
    ...timerRows(page.schedules),
  ];
}

const classic: PageRecord<ModuleLine> = {
  product: { ...product, quiet: ['model', 'latest', 'rename'] },
  line: page =>
    new ModuleLine(page, {
      hearsOnline: true,
      progress: report => report['method'] === 'iap' && report,
      statusEndsUpgrade: true,
    }),
  counts: true,
  deletable: true,
  rows: page => [...moduleInfo(page), page.line.zoneRow(), page.line.cityRow(), exporting(page), ...cloudRows(page)],
};

const meter: PageRecord<ModuleLine> = {
  product,
  line: page => new ModuleLine(page, { progress: report => ({ ...report, err: report['err'] ?? 0 }) }),
  modelName: code => settings.meterModelNames[Number(code)] ?? '',
  counts: true,
  rows: page => [...moduleInfo(page), exporting(page), ...cloudRows(page, page.line.module.zoneSyncRow())],
};

export const pages = { second, slave, classic, meter };
