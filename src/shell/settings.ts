/**
 * The settings of a deployment, used by the app and by the sandbox. The defaults are for the sandbox. A build for a
 * real back end sets the environment variables that `.env.example` describes.
 */

// Write out each variable's full name: the bundler only replaces the literal text `process.env.EXPO_PUBLIC_…` with the
// value.
const env = {
  sandbox: process.env.EXPO_PUBLIC_SANDBOX,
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
  appStorePage: process.env.EXPO_PUBLIC_STORE_PAGE,
  appleStorePage: process.env.EXPO_PUBLIC_APPLE_STORE_PAGE,
  manufacturerSite: process.env.EXPO_PUBLIC_MAKER_SITE,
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

// A variable that is set to an empty text counts as not set.
for (const name of Object.keys(env) as (keyof typeof env)[]) {
  if (!env[name]) env[name] = undefined;
}
// The app appends paths to this address.
env.backEnd = env.backEnd?.replace(/\/+$/, '');

/** The origin of the web page. It is the text "null" if the page doesn't come from a server. */
const pageOrigin = (globalThis as { location?: { origin?: string } }).location?.origin;
const isPageFromServer = pageOrigin && pageOrigin !== 'null';
/** The address of the sandbox. In a browser, the sandbox also served the app. */
const serverOrigin = env.sandbox ?? (isPageFromServer ? pageOrigin : 'http://127.0.0.1:8080');

const meterProductCodes = [
  0x3b01, 0x3b02, 0x3b03, 0x3b05, 0x3b06, 0x5901, 0x5902, 0x5903, 0x5904, 0x5905, 0x5912, 0x6001, 0x6002,
];

export const settings = {
  /** The back end's address, without a trailing "/". */
  backEnd: env.backEnd ?? serverOrigin,
  /** The broker's WebSocket address, including its path. */
  broker: env.broker ?? `${serverOrigin.replace(/^http/, 'ws')}/mqtt`,
  /** The id of the tenant whose customers use this build. `undefined` for the manufacturer's own customers. */
  tenantId: env.tenantId,

  /** The Triple DES key that encrypts request parameters, 24 characters. */
  requestKey: env.requestKey ?? '123456789012345678901234',
  /** The AES key and its initialization vector, 16 characters each. */
  aesKey: env.aesKey ?? '0123456789abcdef',
  aesVector: env.aesVector ?? 'fedcba9876543210',
  /**
   * Five digits that the back end expects in every request that deducts log credits. Users need log credits to export
   * logs.
   */
  deductionCode: env.deductionCode ?? '13579',

  /** The account of visitors, who try the app without an account of their own. */
  visitorAccount: env.visitorAccount ?? '13900000000',
  visitorPassword: env.visitorPassword ?? '654321',

  /** The website of the Notice tab, without a trailing "/". */
  noticeSite: env.noticeSite ?? `${serverOrigin}/site/notice`,
  /** The web page of the Guide tab. */
  manualSite: env.manualSite ?? `${serverOrigin}/site/manual`,
  /**
   * The website that offers the app's latest version, for Android phones on which no app store can be opened. Without a
   * trailing "/".
   */
  appStorePage: env.appStorePage ?? `${serverOrigin}/site/store`,
  /** The app's page in Apple's App Store. If it isn't set, iPhone users are asked to search for the app there. */
  appleStorePage: env.appleStorePage,
  /** The manufacturer's website, without a trailing "/". */
  manufacturerSite: env.manufacturerSite ?? `${serverOrigin}/site/maker`,
  /** The link that opens the manufacturer's page in the short-video app. */
  shortVideoLink: env.shortVideoLink ?? `${serverOrigin}/site/short-video`,
  productManualPage: env.productManualPage ?? `${serverOrigin}/site/product-manual`,
  shortVideoPage: env.shortVideoPage ?? `${serverOrigin}/site/short-video`,
  /** Where users order credits if they can't pay with WeChat. */
  salesEmail: env.salesEmail ?? 'sales@example.com',

  wechat: {
    appId: env.wechatAppId ?? 'wx0000000000000000',
    appSecret: env.wechatAppSecret ?? 'sandbox-secret',
    universalLink: env.wechatLink ?? `${env.backEnd ?? serverOrigin}/appios/`,
    api: env.wechatApi ?? `${serverOrigin}/wechat-api`,
  },

  /**
   * The cloud service that stores the devices' measurements. The secret only signs requests. Never send, log or show
   * it.
   */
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

  /** The city that is shown for devices that haven't reported one. */
  defaultCity: {
    zh: '北京',
    en: 'Beijing',
    short: 'BJ',
    ...(env.defaultCity ? (JSON.parse(env.defaultCity) as object) : {}),
  },

  /** The model names of AC meters by product code. The back end finds an AC meter's firmware by this name. */
  meterModelNames: (env.meterModelNames
    ? JSON.parse(env.meterModelNames)
    : Object.fromEntries(meterProductCodes.map(code => [code, `KP-${code}`]))) as Partial<Record<number, string>>,

  /** The first datagram to a device on the LAN: 11 bytes, in hexadecimal. */
  udpHandshake: env.udpHandshake ?? '0102030405060708090a0b',

  /** The password of the hotspot that a Wi-Fi module opens for its setup, 8 digits. */
  hotspotFactoryPassword: env.hotspotFactoryPassword ?? '12345678',

  /**
   * Proves that a Bluetooth speaker is one of ours: the app sends a number, and the speaker replies with the lower 16
   * bits of (factor × number + addend) XOR mask.
   */
  speakerToken: {
    factor: 75,
    addend: 0x1234,
    mask: 0x5aa5,
    ...(env.speakerToken ? (JSON.parse(env.speakerToken) as object) : {}),
  },

  /** The text above the chart of one thermostat, the product `customLabelProductId`. */
  customProductLabel: env.customProductLabel ?? 'Velmorax industrial series',

  /** The back end's ids of the product classes and products that the app treats differently from others. */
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
    /** The stick that switches a PC on. Its tile shows an icon instead of a switch. */
    powerPictureProductId: '9a0d0c70-0000-4000-8000-000000000001',
    /** The power supply with the display of a weather clock. */
    displayPowerSupplyProductId: '9a0d0c70-0000-4000-8000-000000000021',
    /** The climate controller for pianos. It reports its status as an array instead of an object. */
    sensorArrayProductId: '9a0d0c70-0000-4000-8000-000000000002',
    /** The thermostat with a manual and an automatic mode. */
    thermostatModeProductId: '9a0d0c70-0000-4000-8000-000000000003',
    /** The thermostat with one relay for heating and another one for cooling. */
    thermostatAutoProductId: '9a0d0c70-0000-4000-8000-000000000004',
    /** The controller whose tile shows the reading in percent. */
    humidityProductId: '9a0d0c70-0000-4000-8000-000000000005',
    /** The thermostat that shows `customProductLabel` above its chart. */
    customLabelProductId: '9a0d0c70-0000-4000-8000-000000000012',
    /** The thermostat whose tile shows only an icon. */
    thermostatPlainProductId: '9a0d0c70-0000-4000-8000-000000000006',
    /** The thermostat whose tile has a button to switch it on while it is off. */
    thermostatPoffProductId: '9a0d0c70-0000-4000-8000-000000000007',
    /** The weather clock that stores its photos as JPEG files. */
    jpegPhotoClockProductId: '9a0d0c70-0000-4000-8000-000000000060',
    /** The relay with a PWM output. */
    pwmRelayProductId: '9a0d0c70-0000-4000-8000-000000000008',
    ...(env.productIds ? (JSON.parse(env.productIds) as object) : {}),
  },
};

export type ProductSetting = keyof typeof settings.products;
