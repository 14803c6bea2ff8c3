/** The five settings pages: each is its line, its labels and its rows. */
import { emit } from '../../../shell/events';
import { settings } from '../../../shell/settings';
import { dataExportRow, frequencyRow, operationLogRow, recordsRow, timerRows } from '../../kit/settings/links';
import type { ProductInfoOptions } from '../../kit/settings/ProductInfo';
import { type SettingsRows, section } from '../../kit/settings/rows';
import { exportRows } from '../exportRows';
import { SubpageSettingsLink } from './SubpageSettingsLink';
import { ModuleSettingsLink } from './ModuleSettingsLink';
import type { SupplySettingsLink, PageDefinition, SupplySettings } from './SupplySettings';

type Page = SupplySettings<SupplySettingsLink>;

const labels = { model: 'DIANYUAN电源型号', firmware: 'DIANYUAN电源固件版本' } as const;
const infoOptions: ProductInfoOptions = { labels, validFirmwareCodes: 'every', showModelWhen: 'always' };

const exportDataRow = ({ info, params }: Page) =>
  dataExportRow(() => void exportRows(info.nickName, params.daoChuData ?? []));

const logRow = (page: Page, extraParams?: object) =>
  operationLogRow(page, 'SheBeiCaoZuoJiDianQiRiZhiScreen', extraParams);
const logRowWithAddress = (page: Page) => logRow(page, { addValue: page.params.addValue ?? null });

function measurementsRow(page: Page) {
  const { sheBeiBusinessId, productBusinessId } = page.params;
  return recordsRow(page, 'SheBeiCaoZuoDianYuanRiZhiScreen', { sheBeiBusinessId, productBusinessId });
}

// The second generation

const firmwareScreenRow = ({ info, params, navigation }: Page) =>
  info.firmwareRow(() => {
    const { chanPinGuJianVersion, lastGuJianBanBen, xiaZaiDiZhi } = info.state;
    const { macAddress, chanPinXingHao } = params;
    const { nickName } = info;
    const routeParams = { macAddress, nickName, chanPinGuJianVersion, lastGuJianBanBen, chanPinXingHao, xiaZaiDiZhi };
    navigation.navigate('DianYuanFirmwareUpgradeScreen', routeParams);
  });

/** A master measures nothing itself: it has no model, no frequency and no records. */
function secondGenerationRows(page: SupplySettings<SubpageSettingsLink>, hasMeasurements: boolean): SettingsRows {
  const { info, link } = page;
  return [
    section('DIANYUAN产品信息'),
    info.nameRow(),
    info.wifiRow(() => info.openWifiUpgrade()),
    hasMeasurements && info.modelRow(),
    firmwareScreenRow(page),
    info.ipRow(),
    section('DIANYUAN产品设置'),
    link.zoneRow(),
    link.cityRow(),
    exportDataRow(page),
    link.noticeRow(),
    link.sliderRow('backlightValue'),
    link.sliderRow('sleepTimeValue'),
    logRowWithAddress(page),
    hasMeasurements && frequencyRow(page, 'SheBeiCaoZuoDianYuanAliSlsPinCi2Screen'),
    hasMeasurements && measurementsRow(page),
    link.bluetoothRow(),
  ];
}

const secondInfoOptions: ProductInfoOptions = {
  ...infoOptions,
  silentRequests: ['model'],
  onDeleted: () => emit('refDianYuanParam'),
};
const createSubpageLink = (page: Page) => new SubpageSettingsLink(page);

const master: PageDefinition<SubpageSettingsLink> = {
  infoOptions: { ...secondInfoOptions, labels: { ...labels, wifi: '主机固件版本' } },
  createLink: createSubpageLink,
  deletable: true,
  rows: page => secondGenerationRows(page, false),
};

const second: PageDefinition<SubpageSettingsLink> = {
  infoOptions: secondInfoOptions,
  createLink: createSubpageLink,
  deletable: true,
  rows: page => secondGenerationRows(page, true),
  forMaster: master,
};

const slave: PageDefinition<SubpageSettingsLink> = {
  infoOptions: secondInfoOptions,
  createLink: createSubpageLink,
  loadsTimerCounts: true,
  rows: page => [section('DIANYUAN产品信息'), page.info.modelRow(), firmwareScreenRow(page), logRowWithAddress(page)],
};

// The first generation's Wi-Fi module

const moduleInfoRows = ({ info, link }: SupplySettings<ModuleSettingsLink>): SettingsRows => [
  section('DIANYUAN产品信息'),
  info.nameRow(),
  info.wifiWarningRow(),
  link.upgrades.wifiRow(),
  info.modelRow(),
  link.upgrades.firmwareRow(),
  section('DIANYUAN产品设置'),
];

/** An older firmware of the module knows none of these. */
function cloudRows(page: SupplySettings<ModuleSettingsLink>, rowAfterNotice?: SettingsRows[number]): SettingsRows {
  if (page.info.state.guJianVersion < 'V1.1.0') return [];
  return [
    page.link.module.noticeRow(),
    rowAfterNotice,
    logRow(page),
    frequencyRow(page, 'SheBeiCaoZuoDianYuanAliSlsPinCiScreen'),
    measurementsRow(page),
    ...timerRows(page.schedules),
  ];
}

const classic: PageDefinition<ModuleSettingsLink> = {
  infoOptions: { ...infoOptions, silentRequests: ['model', 'latest', 'rename'] },
  createLink: page =>
    new ModuleSettingsLink(page, {
      usesOnlineReport: true,
      parseProgress: report => report['method'] === 'iap' && report,
      statusEndsUpgrade: true,
    }),
  loadsTimerCounts: true,
  deletable: true,
  rows: page => [
    ...moduleInfoRows(page),
    page.link.zoneRow(),
    page.link.cityRow(),
    exportDataRow(page),
    ...cloudRows(page),
  ],
};

const meter: PageDefinition<ModuleSettingsLink> = {
  infoOptions,
  createLink: page =>
    new ModuleSettingsLink(page, { parseProgress: report => ({ ...report, err: report['err'] ?? 0 }) }),
  modelName: code => settings.meterModelNames[Number(code)] ?? '',
  loadsTimerCounts: true,
  rows: page => [...moduleInfoRows(page), exportDataRow(page), ...cloudRows(page, page.link.module.zoneSyncRow())],
};

export const pages = { second, slave, classic, meter };
