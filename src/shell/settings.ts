/**
 * Every value that a deployment chooses, read by the app and by the sandbox alike. The values that stand here are the
 * sandbox's own; a build for real devices sets the variables in its environment (see `.env.example`).
 */

// Each variable is named in full: the bundler replaces exactly this form by the value.
const env = {
  backEnd: process.env.EXPO_PUBLIC_BACK_END,
  broker: process.env.EXPO_PUBLIC_BROKER,
  tenantId: process.env.EXPO_PUBLIC_TENANT_ID,
  requestKey: process.env.EXPO_PUBLIC_REQUEST_KEY,
  aesKey: process.env.EXPO_PUBLIC_AES_KEY,
  aesVector: process.env.EXPO_PUBLIC_AES_VECTOR,
  deductionCode: process.env.EXPO_PUBLIC_DEDUCTION_CODE,
  visitorAccount: process.env.EXPO_PUBLIC_VISITOR_ACCOUNT,
  visitorPassword: process.env.EXPO_PUBLIC_VISITOR_PASSWORD,
  noticeSite: process.env.EXPO_PUBLIC_NOTICE_SITE,
  manualSite: process.env.EXPO_PUBLIC_MANUAL_SITE,
  storePage: process.env.EXPO_PUBLIC_STORE_PAGE,
  makerSite: process.env.EXPO_PUBLIC_MAKER_SITE,
  shortVideoLink: process.env.EXPO_PUBLIC_SHORT_VIDEO_LINK,
  productManualPage: process.env.EXPO_PUBLIC_PRODUCT_MANUAL_PAGE,
  shortVideoPage: process.env.EXPO_PUBLIC_SHORT_VIDEO_PAGE,
  salesEmail: process.env.EXPO_PUBLIC_SALES_EMAIL,
  wechatAppId: process.env.EXPO_PUBLIC_WECHAT_APP_ID,
  wechatAppSecret: process.env.EXPO_PUBLIC_WECHAT_APP_SECRET,
  wechatLink: process.env.EXPO_PUBLIC_WECHAT_LINK,
  wechatApi: process.env.EXPO_PUBLIC_WECHAT_API,
  logEndpoint: process.env.EXPO_PUBLIC_LOG_ENDPOINT,
  logKeyId: process.env.EXPO_PUBLIC_LOG_KEY_ID,
  logKeySecret: process.env.EXPO_PUBLIC_LOG_KEY_SECRET,
  adIds: process.env.EXPO_PUBLIC_AD_IDS,
  defaultCity: process.env.EXPO_PUBLIC_DEFAULT_CITY,
  meterModelNames: process.env.EXPO_PUBLIC_METER_MODEL_NAMES,
  customProductLabel: process.env.EXPO_PUBLIC_CUSTOM_PRODUCT_LABEL,
  udpHandshake: process.env.EXPO_PUBLIC_UDP_HANDSHAKE,
  hotspotFactoryPassword: process.env.EXPO_PUBLIC_HOTSPOT_FACTORY_PASSWORD,
  speakerToken: process.env.EXPO_PUBLIC_SPEAKER_TOKEN,
  productIds: process.env.EXPO_PUBLIC_PRODUCT_IDS,
};

// A line of an environment file that was left empty gives nothing.
for (const name of Object.keys(env) as (keyof typeof env)[]) env[name] ||= undefined;

/** In the browser everything comes from the address that served the app. */
const serverOrigin =
  (globalThis as { location?: { origin?: string } }).location?.origin?.replace(/^null$/, '') || 'http://127.0.0.1:8080';

const meterProductCodes = [
  0x3b01, 0x3b02, 0x3b03, 0x3b05, 0x3b06, 0x5901, 0x5902, 0x5903, 0x5904, 0x5905, 0x5912, 0x6001, 0x6002,
];

export const settings = {
  /** The back end's origin, without a trailing "/". */
  backEnd: env.backEnd ?? serverOrigin,
  /** The broker's WebSocket address, path included. */
  broker: env.broker ?? `${serverOrigin.replace(/^http/, 'ws')}/mqtt`,
  /** Unset for the maker's own customers. */
  tenantId: env.tenantId,

  /** 24 characters: the three keys that encipher request parameters. */
  requestKey: env.requestKey ?? '123456789012345678901234',
  aesKey: env.aesKey ?? '0123456789abcdef',
  aesVector: env.aesVector ?? 'fedcba9876543210',
  /** Five digits that the back end expects with every deduction of log credits. */
  deductionCode: env.deductionCode ?? '13579',

  /** The account that "look around" signs in with. */
  visitorAccount: env.visitorAccount ?? '13900000000',
  visitorPassword: env.visitorPassword ?? '654321',

  noticeSite: env.noticeSite ?? `${serverOrigin}/site/notice`,
  manualSite: env.manualSite ?? `${serverOrigin}/site/manual`,
  storePage: env.storePage ?? `${serverOrigin}/site/store`,
  makerSite: env.makerSite ?? `${serverOrigin}/site/maker`,
  shortVideoLink: env.shortVideoLink ?? `${serverOrigin}/site/short-video`,
  productManualPage: env.productManualPage ?? `${serverOrigin}/site/product-manual`,
  shortVideoPage: env.shortVideoPage ?? `${serverOrigin}/site/short-video`,
  /** Where credits are ordered by those who can't pay in WeChat. */
  salesEmail: env.salesEmail ?? 'sales@example.com',

  wechat: {
    appId: env.wechatAppId ?? 'wx0000000000000000',
    appSecret: env.wechatAppSecret ?? 'sandbox-secret',
    universalLink: env.wechatLink ?? `${env.backEnd ?? serverOrigin}/appios/`,
    api: env.wechatApi ?? `${serverOrigin}/wechat-api`,
  },

  /** Where devices log what they measure. The secret only signs requests: it is never sent, logged or shown. */
  logService: {
    /** Scheme and host name, without a trailing "/". */
    endpoint: env.logEndpoint ?? serverOrigin,
    /** 24 characters. */
    accessKeyId: env.logKeyId ?? 'sandbox-access-key-id-00',
    /** 30 characters. */
    accessKeySecret: env.logKeySecret ?? 'sandbox-access-key-secret-0000',
  },

  /** The ad network's app id and placement ids, 19 digits each. */
  ads: {
    APP_ID: '1000000000000000001',
    SPLASH_ID: '1000000000000000002',
    REWARD_VIDEO_ID: '1000000000000000003',
    BANNER_ID: '1000000000000000004',
    FEED_ID: '1000000000000000005',
    ...(env.adIds ? (JSON.parse(env.adIds) as object) : {}),
  },

  /** Shown for a device that has not named its own. */
  defaultCity: {
    zh: '北京',
    en: 'Beijing',
    short: 'BJ',
    ...(env.defaultCity ? (JSON.parse(env.defaultCity) as object) : {}),
  },

  /** By product code: the names under which the back end keeps the firmware that the AC meter's settings look up. */
  meterModelNames: (env.meterModelNames
    ? JSON.parse(env.meterModelNames)
    : Object.fromEntries(meterProductCodes.map(code => [code, `KP-${code}`]))) as Partial<Record<number, string>>,

  /** The first datagram to a device on the local network, 11 bytes as hex text. */
  udpHandshake: env.udpHandshake ?? '0102030405060708090a0b',

  /** 8 digits: opens the hotspot of a module that waits to be set up. */
  hotspotFactoryPassword: env.hotspotFactoryPassword ?? '12345678',

  /** A speaker of the family answers the handshake's number with (factor × number + addend) XOR mask, cut to 16 bits. */
  speakerToken: {
    factor: 75,
    addend: 0x1234,
    mask: 0x5aa5,
    ...(env.speakerToken ? (JSON.parse(env.speakerToken) as object) : {}),
  },

  /** Stands above the chart of the thermostat `products.customLabelProductId`. */
  customProductLabel: env.customProductLabel ?? 'Velmorax industrial series',

  /** The back end's ids of the product classes and products that the app treats specially. */
  products: {
    relaySwitchClassId: 'c1a55000-0000-4000-8000-000000000001',
    motorControllerClassId: 'c1a55000-0000-4000-8000-000000000002',
    thSensorClassId: 'c1a55000-0000-4000-8000-000000000003',
    thermostatClassId: 'c1a55000-0000-4000-8000-000000000004',
    thermostatV2ClassId: 'c1a55000-0000-4000-8000-000000000005',
    thermostatV2bClassId: 'c1a55000-0000-4000-8000-000000000006',
    multiChannelClassId: 'c1a55000-0000-4000-8000-000000000007',
    powerSupplyClassId: 'c1a55000-0000-4000-8000-000000000008',
    acPowerMeterClassId: 'c1a55000-0000-4000-8000-000000000009',
    timeClockClassId: 'c1a55000-0000-4000-8000-000000000010',
    pwmGeneratorClassId: 'c1a55000-0000-4000-8000-000000000011',
    pwmGeneratorBClassId: 'c1a55000-0000-4000-8000-000000000012',
    weatherClockClassId: 'c1a55000-0000-4000-8000-000000000013',
    heatingPadClassId: 'c1a55000-0000-4000-8000-000000000014',
    powerPictureProductId: '9a0d0c70-0000-4000-8000-000000000001',
    /** The power supply that carries a weather clock's display. */
    displayPowerSupplyProductId: '9a0d0c70-0000-4000-8000-000000000021',
    sensorArrayProductId: '9a0d0c70-0000-4000-8000-000000000002',
    thermostatModeProductId: '9a0d0c70-0000-4000-8000-000000000003',
    thermostatAutoProductId: '9a0d0c70-0000-4000-8000-000000000004',
    humidityProductId: '9a0d0c70-0000-4000-8000-000000000005',
    customLabelProductId: '9a0d0c70-0000-4000-8000-000000000012',
    thermostatPlainProductId: '9a0d0c70-0000-4000-8000-000000000006',
    thermostatPoffProductId: '9a0d0c70-0000-4000-8000-000000000007',
    /** The weather clock that keeps its photos as JPEG files. */
    jpegPhotoClockProductId: '9a0d0c70-0000-4000-8000-000000000060',
    /** The relay with a PWM output. */
    pwmRelayProductId: '9a0d0c70-0000-4000-8000-000000000008',
    ...(env.productIds ? (JSON.parse(env.productIds) as object) : {}),
  },
};

export type ProductSetting = keyof typeof settings.products;
