/**
 * The main screen of a weather clock: the weather in its city, the indoor climate, the night light, and tiles for its
 * subpages.
 */
import { reaction } from 'mobx';

import type { RouteName } from '../../../navigation/routes';
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { I18n, t, type TextKey } from '../../../shell/i18n';
import { asOptionalNumber, asText } from '../../../shell/backEnd/records';
import { settings } from '../../../shell/settings';
import type { IconName } from '../../../widgets/Icon';
import { deviceFromParams } from '../../kit/binding/deviceFromParams';
import { toggleOptimistically, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { equalsCode } from '../../kit/readings/readings';
import { formatTimezone } from '../../kit/settings/timezones';
import type { DeviceParams } from '../../record';
import { ClockLink } from '../ClockLink';
import { parseLight, unknownLight } from '../light/lightState';
import { asOptionalList } from '../listItems';
import { emptyForecast, parseForecast, getWeatherInfo } from './forecast';
import type { TempUnit } from './weatherTexts';

const subpages = {
  alarm: { label: 'SHOUSHI闹钟', icon: 'alarmClock', route: 'SheBeiCaoZuoIndexWeatherAlarmScreen' },
  focus: { label: 'WEATHER番茄时钟', icon: 'timer', route: 'SheBeiCaoZuoIndexWeatherTomatoScreen' },
  light: { label: 'WEATHER小夜灯', icon: 'nightLight', route: 'SheBeiCaoZuoIndexWeatherNightLightScreen' },
  theme: { label: 'WEATHER主题', icon: 'theme', route: 'SheBeiCaoZuoIndexWeatherThemeScreen' },
  chat: { label: 'WEATHER互动', icon: 'message', route: 'SheBeiCaoZuoIndexWeatherInteractionScreen' },
} satisfies Record<string, { label: TextKey; icon: IconName; route: RouteName }>;
type SubpageName = keyof typeof subpages;

interface ClockModel {
  cards: ('indoor' | 'light')[];
  subpages: SubpageName[];
  /** Devices with this product id get a floating button that returns to their own main screen. */
  returnButtonProductId?: string;
}
export const models = {
  clock: { cards: ['indoor', 'light'], subpages: ['alarm', 'focus', 'light', 'theme', 'chat'] },
  /** The clock display of a power supply. */
  supply: {
    cards: [],
    subpages: ['alarm', 'focus', 'theme', 'chat'],
    returnButtonProductId: settings.products.displayPowerSupplyProductId,
  },
} satisfies Record<string, ClockModel>;

/** The time between two updates of the weather while the screen stays open, in ms. */
const weatherInterval = 1_800_000;

export class WeatherClock extends Screen<DeviceParams> {
  readonly device = deviceFromParams(this);
  readonly state = observableState({
    /** Whether the clock has sent a report, or the wait for it has timed out. */
    init: false,
    /** "--" until the clock reports its city. */
    cityName: '--',
    /** Name of the time zone, such as "UTC+8". */
    utc: '--',
    /** Indoor temperature, in `tempUnit`. */
    nowTemp: undefined as number | undefined,
    /** Indoor humidity in percent. */
    nowHumidity: undefined as number | undefined,
    tempUnit: '℃' as TempUnit,
    forecast: emptyForecast(),
    /** Brightness of the night light in percent. */
    lightVal: 0,
    /** Whether the night light is on. `undefined` until the clock reports it. */
    lightOpen: undefined as boolean | undefined,
    isChoosingZone: false,
  });
  /** The last report about the night light. */
  private lightParams: unknown = unknownLight;
  /** The city of the displayed forecast. */
  private forecastCity = '';
  /** The city whose forecast is being loaded. */
  private requestedCity?: string;
  /** Whether to load the forecast again at the next report. Set regularly, and after each reconnect. */
  private isForecastOutdated = true;
  private cancelReportTimeout?: () => void;

  readonly link: ClockLink = new ClockLink(this, this.device.macAddress, {
    subscriptions: { returnisonline: 0, returnversion: 1, returnupdate: 1, PROWT: 1 },
    sendInitialQueries: () => {
      this.isForecastOutdated = true;
      this.link.sendQueries('front', 'light');
    },
    needsData: () => !this.state.init,
    onAnyReport: () => {
      this.state.init = true;
      this.link.busy.hide();
    },
    reportHandlers: { front: ({ param }) => this.applyFront(param), light: ({ param }) => this.applyLight(param) },
  });

  constructor(
    navigation: ScreenNavigation<DeviceParams>,
    readonly model: ClockModel,
  ) {
    super(navigation);
  }

  protected override onOpen() {
    this.setHeaderAction(() => this.openSettings());
    this.link.open();
    this.runEvery(weatherInterval, () => {
      this.isForecastOutdated = true;
      this.link.sendQueries('front');
    });
    const isWaiting = () => this.link.state.zaiXian && !this.state.init;
    this.addCleanup(reaction(isWaiting, waiting => this.limitWaitingTime(waiting), { fireImmediately: true }));
  }

  /**
   * Closes the screen if the clock is online but sends no report. The time starts again when the clock comes online
   * later. Without this limit, the overlay could block the app for ever.
   */
  private limitWaitingTime(isWaiting: boolean) {
    this.cancelReportTimeout?.();
    if (!isWaiting) return;
    this.cancelReportTimeout = this.startTimeout(10_000, () => {
      this.state.init = true;
      this.toast(t('WEATHER连接超时'));
      this.runAfter(500, () => this.navigation.close());
    });
  }

  private openSettings() {
    this.navigation.navigate('SheBeiCaoZuoIndexWeatherConfigScreen', { ...this.params, shebeiValue: this.device });
  }

  /** Handles a "front" report: city, time zone, indoor climate and temperature unit. */
  private applyFront(param: unknown) {
    const [chineseName, timezone, temperature, humidity, unitCode, englishName] = asOptionalList(param) ?? [];
    const utc = formatTimezone(timezone);
    const isValid = utc !== '--';
    if (!isValid) return;
    const cityNames = { zh: asText(chineseName), en: asText(englishName) };
    const previousCityName = this.state.cityName;
    Object.assign(this.state, {
      cityName: cityNames[I18n.locale] || settings.defaultCity[I18n.locale],
      utc,
      nowTemp: asOptionalNumber(temperature),
      nowHumidity: asOptionalNumber(humidity),
      tempUnit: this.parseUnit(unitCode),
    });
    const hasCityChanged = previousCityName !== this.state.cityName;
    if (hasCityChanged || this.isForecastOutdated) void this.get7DayWeather();
  }

  /** Keeps the present unit if the report has none. */
  private parseUnit(code: unknown): TempUnit {
    if (code === undefined) return this.state.tempUnit;
    return equalsCode(code, 0) ? '℃' : '℉';
  }

  private applyLight(param: unknown) {
    const light = parseLight(param);
    if (!light) return;
    this.lightParams = param;
    applyReport(this.state, { lightVal: Math.trunc(light.color.v), lightOpen: light.isOn });
  }

  /**
   * Loads the forecast for the clock's city. Shows the overlay only for a new city: an update of the displayed forecast
   * doesn't block the page.
   */
  private async get7DayWeather() {
    const { cityName } = this.state;
    const isNewCity = cityName !== this.forecastCity;
    if (isNewCity) this.state.forecast = emptyForecast();
    const isAlreadyLoading = cityName === this.requestedCity;
    if (isAlreadyLoading) return;
    this.requestedCity = cityName;
    this.isForecastOutdated = false;
    const { busy } = this.link;
    const hideOverlay = () => {
      if (isNewCity) busy.hide();
    };
    if (isNewCity) busy.caoZuoZhongEnable();
    const query = { cityName, lang: I18n.locale };
    const answer = await this.loadWithRetries(getWeatherInfo, query, { onMissingAnswer: hideOverlay });
    hideOverlay();
    const hasCityChanged = cityName !== this.requestedCity;
    if (hasCityChanged) return;
    this.requestedCity = undefined;
    this.forecastCity = cityName;
    const forecast = parseForecast(answer.result);
    // If an update fails, the displayed forecast stays.
    if (isNewCity || forecast.days.length) this.state.forecast = forecast;
  }

  /** Opens the screen where the user selects a city. */
  cityModalShow() {
    if (!this.link.state.zaiXian) return this.toast(t('SC1000169'));
    this.navigation.navigate('SheBeiCaoZuoIndexWeatherLocationScreen', { params: this.params });
  }

  openTimezones() {
    if (!this.link.state.zaiXian) this.toast(t('SC1000169'));
    else this.state.isChoosingZone = true;
  }

  /** Sends nothing for the first time zone, UTC-12, because clocks only accept numbers from 1. */
  setTimezone(index: number) {
    this.state.isChoosingZone = false;
    if (index) this.link.commonSingleMessage('utc', index);
  }

  toggleLight() {
    toggleOptimistically(this, this.state, 'lightOpen', newValue => this.link.commonSingleMessage('lightsw', newValue));
  }

  changeLight(brightness: number) {
    setOptimistically(this, this.state, 'lightVal', brightness, () =>
      this.link.commonSingleMessage('lightlv', brightness),
    );
  }

  get subpages() {
    // The chat doesn't need the clock.
    const names = this.model.subpages.filter(name => name === 'chat' || this.link.state.zaiXian);
    return names.map(name => ({ ...subpages[name], open: () => this.openSubpage(name) }));
  }

  private openSubpage(name: SubpageName) {
    const { params, lightParams } = this;
    const { route } = subpages[name];
    if (name === 'chat') this.navigation.navigate(route, { ...params });
    else if (name === 'light') this.navigation.navigate(route, { params, lightParams });
    else this.navigation.navigate(route, { params });
  }
}
