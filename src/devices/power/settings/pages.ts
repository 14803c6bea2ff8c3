/** Defines the settings pages of power supplies, masters and AC meters: how each one is connected, and its rows. */
import { emit } from '../../../shell/events';
import { settings } from '../../../shell/settings';
import { isAtLeastVersion } from '../../kit/firmware/firmware';
import {
  createDataExportRow,
  createUploadFrequencyRow,
  createOperationLogRow,
  createCloudRecordsRow,
  createTimerRows,
} from '../../kit/settings/linkRows';
import type { ProductInfoOptions } from '../../kit/settings/ProductInfo';
import { type SettingsRows, createSection } from '../../kit/settings/rows';
import { daoChuShuJu } from '../../kit/history/writeCsv';
import { exportRows } from '../exportRows';
import { meterCsvHeader } from '../meter/meterRecord';
import { SubpageSettingsLink } from './SubpageSettingsLink';
import { ModuleSettingsLink } from './ModuleSettingsLink';
import type { SupplySettingsLink, PageDefinition, SupplySettings } from './SupplySettings';

type Page = SupplySettings<SupplySettingsLink>;

const labels = { model: 'DIANYUAN电源型号', firmware: 'DIANYUAN电源固件版本' } as const;
const infoOptions: ProductInfoOptions = { labels, validFirmwareCodes: 'every', alwaysShowsModel: true };

const createExportDataRow = ({ info, params }: Page) =>
  createDataExportRow(() => void exportRows(info.nickName, params.daoChuData ?? []));

const createLogRow = (page: Page, extraParams?: object) =>
  createOperationLogRow(page, 'SheBeiCaoZuoJiDianQiRiZhiScreen', extraParams);
const createLogRowWithAddress = (page: Page) => createLogRow(page, { addValue: page.params.addValue ?? null });

function createMeasurementsRow(page: Page) {
  const { sheBeiBusinessId, productBusinessId } = page.params;
  return createCloudRecordsRow(page, 'SheBeiCaoZuoDianYuanRiZhiScreen', { sheBeiBusinessId, productBusinessId });
}

// Second generation

const createProductUpgradeRow = ({ info, params, navigation }: Page) =>
  info.createProductFirmwareRow(() => {
    const { chanPinGuJianVersion, lastGuJianBanBen, xiaZaiDiZhi } = info.state;
    const { macAddress, chanPinXingHao } = params;
    const { nickName } = info;
    const routeParams = { macAddress, nickName, chanPinGuJianVersion, lastGuJianBanBen, chanPinXingHao, xiaZaiDiZhi };
    navigation.navigate('DianYuanFirmwareUpgradeScreen', routeParams);
  });

/**
 * A master has no measurements of its own. So its page has no rows for the model, its firmware, the upload frequency
 * and the cloud records.
 */
function createSecondGenerationRows(
  page: SupplySettings<SubpageSettingsLink>,
  { hasMeasurements }: { hasMeasurements: boolean },
): SettingsRows {
  const { info, link } = page;
  return [
    createSection('DIANYUAN产品信息'),
    info.createNameRow(),
    info.createWifiFirmwareRow(() => info.openWifiUpgrade()),
    hasMeasurements && info.createModelRow(),
    hasMeasurements && createProductUpgradeRow(page),
    info.createIpRow(),
    createSection('DIANYUAN产品设置'),
    link.createTimezoneRow(),
    link.createCityRow(),
    createExportDataRow(page),
    link.createNoticeRow(),
    link.createSliderRow('backlightValue'),
    link.createSliderRow('sleepTimeValue'),
    createLogRowWithAddress(page),
    hasMeasurements && createUploadFrequencyRow(page, 'SheBeiCaoZuoDianYuanAliSlsPinCi2Screen'),
    hasMeasurements && createMeasurementsRow(page),
    link.createBluetoothRow(),
  ];
}

const secondGenerationInfoOptions: ProductInfoOptions = {
  ...infoOptions,
  silentRequests: ['model'],
  onDeleted: () => emit('refDianYuanParam'),
};
const createSubpageLink = (page: Page) => new SubpageSettingsLink(page);

const master: PageDefinition<SubpageSettingsLink> = {
  infoOptions: { ...secondGenerationInfoOptions, labels: { ...labels, wifi: '主机固件版本' } },
  createLink: createSubpageLink,
  deletable: true,
  createRows: page => createSecondGenerationRows(page, { hasMeasurements: false }),
};

const second: PageDefinition<SubpageSettingsLink> = {
  infoOptions: secondGenerationInfoOptions,
  createLink: createSubpageLink,
  deletable: true,
  createRows: page => createSecondGenerationRows(page, { hasMeasurements: true }),
  forMaster: master,
};

const slave: PageDefinition<SubpageSettingsLink> = {
  infoOptions: secondGenerationInfoOptions,
  createLink: createSubpageLink,
  loadsTimerCounts: true,
  createRows: page => [
    createSection('DIANYUAN产品信息'),
    page.info.createModelRow(),
    createProductUpgradeRow(page),
    createLogRowWithAddress(page),
  ],
};

// First generation and AC meter

const createModuleInfoRows = ({ info, link }: SupplySettings<ModuleSettingsLink>): SettingsRows => [
  createSection('DIANYUAN产品信息'),
  info.createNameRow(),
  info.createWifiWarningRow(),
  link.upgrades.createWifiFirmwareRow(),
  info.createModelRow(),
  link.upgrades.createProductFirmwareRow(),
  createSection('DIANYUAN产品设置'),
];

/** Rows for features that the Wi-Fi module supports from firmware version V1.1.0 on. */
function createCloudRows(
  page: SupplySettings<ModuleSettingsLink>,
  rowAfterNotice?: SettingsRows[number],
): SettingsRows {
  if (!isAtLeastVersion(page.info.state.guJianVersion, 'V1.1.0')) return [];
  return [
    page.link.module.createNoticeRow(),
    rowAfterNotice,
    createLogRow(page),
    createUploadFrequencyRow(page, 'SheBeiCaoZuoDianYuanAliSlsPinCiScreen'),
    createMeasurementsRow(page),
    ...createTimerRows(page.schedules),
  ];
}

const classic: PageDefinition<ModuleSettingsLink> = {
  infoOptions: { ...infoOptions, silentRequests: ['model', 'latest', 'rename'] },
  createLink: page =>
    new ModuleSettingsLink(page, {
      getProgressReport: report => (report['method'] === 'iap' ? report : false),
      statusEndsUpgrade: true,
    }),
  loadsTimerCounts: true,
  deletable: true,
  createRows: page => [
    ...createModuleInfoRows(page),
    page.link.createTimezoneRow(),
    page.link.createCityRow(),
    createExportDataRow(page),
    ...createCloudRows(page),
  ],
};

const meter: PageDefinition<ModuleSettingsLink> = {
  infoOptions: { ...infoOptions, hidesUnknownFirmware: true },
  createLink: page =>
    new ModuleSettingsLink(page, {
      // A meter leaves out `err` if nothing has failed. A missing `err` would otherwise count as a failure.
      getProgressReport: report => ({ ...report, err: report['err'] ?? 0 }),
    }),
  getModelName: code => settings.meterModelNames[Number(code)] ?? '',
  loadsTimerCounts: true,
  createRows: page => [
    ...createModuleInfoRows(page),
    createDataExportRow(() => void daoChuShuJu(page.info.nickName, meterCsvHeader, page.params.daoChuData ?? [])),
    ...createCloudRows(page, page.link.module.createTimezoneSyncRow()),
  ],
};

export const pages = { second, slave, classic, meter };
