/** A weather clock's own screen: the weather of its city, what it measures, and the ways to all else that it does. */
import type { RouteName } from '../../../navigation/routes';
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { I18n, t, type TextKey } from '../../../shell/i18n';
import { asText } from '../../../shell/backEnd/records';
import { settings } from '../../../shell/settings';
import type { IconName } from '../../../widgets/Icon';
import { deviceOf } from '../../kit/binding/deviceOf';
import { toggleOptimistically, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { itemAt, isCode } from '../../kit/readings/readings';
import { timezoneLabel } from '../../kit/settings/timezones';
import type { DeviceParams } from '../../record';
import { ClockLink } from '../ClockLink';
import { parseLight, unknownLight } from '../light/lightState';
import { numberAt } from '../listItems';
import { parseForecast, getWeatherInfo } from './forecast';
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
  /** The product that gets a floating button back to its own screen. */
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

export class WeatherClock extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly state = observableState({
    /** The clock has said something. */
    init: false,
    cityName: settings.defaultCity.zh,
    utc: '--',
    nowTemp: undefined as number | undefined,
    nowHumidity: undefined as number | undefined,
    tempUnit: '℃' as TempUnit,
    forecast: parseForecast(undefined),
    lightVal: 0,
    /** Nothing until the clock has told. */
    lightOpen: undefined as boolean | undefined,
    isChoosingZone: false,
  });
  private lightParams: unknown = unknownLight;
  /** The city whose weather is shown, and the one that is being asked for. */
  private forecastCity = '';
  private requestedCity?: string;
  /** A page may lie open over night. */
  private isForecastOld = true;

  readonly link: ClockLink = new ClockLink(this, this.device.macAddress, {
    subscriptions: { returnisonline: 0, returnversion: 1, returnupdate: 1, PROWT: 1 },
    sendQueries: () => {
      this.isForecastOld = true;
      this.link.query('front', 'light');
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
    this.navigation.setParams({ navigateCaoZuoPress: () => this.openSettings() });
    this.link.open();
    this.timeout(10_000, () => {
      if (this.state.init) return;
      this.state.init = true;
      this.toast(t('WEATHER连接超时'));
      this.runAfter(500, () => this.navigation.close());
    });
  }

  private openSettings() {
    this.navigation.navigate('SheBeiCaoZuoIndexWeatherConfigScreen', { ...this.params, shebeiValue: this.device });
  }

  private applyFront(param: unknown) {
    const utc = timezoneLabel(itemAt(param, 1));
    if (utc === '--') return;
    const previousCityName = this.state.cityName;
    const names = { zh: asText(itemAt(param, 0)), en: asText(itemAt(param, 5)) };
    const unit = itemAt(param, 4);
    Object.assign(this.state, {
      cityName: names[I18n.locale] || settings.defaultCity[I18n.locale],
      utc,
      nowTemp: numberAt(param, 2),
      nowHumidity: numberAt(param, 3),
      tempUnit: unit === undefined ? this.state.tempUnit : isCode(unit, 0) ? '℃' : '℉',
    });
    // The name shown in English never equals the Chinese one: there, every report asks for the weather.
    if (previousCityName !== names.zh || this.isForecastOld) void this.get7DayWeather();
  }

  private applyLight(param: unknown) {
    const light = parseLight(param);
    if (!light) return;
    this.lightParams = param;
    applyReport(this.state, { lightVal: Math.trunc(light.color.v), lightOpen: light.isOn });
  }

  private async get7DayWeather() {
    const { cityName } = this.state;
    if (cityName !== this.forecastCity) this.state.forecast = parseForecast(undefined);
    if (cityName === this.requestedCity) return;
    this.requestedCity = cityName;
    this.isForecastOld = false;
    const { busy } = this.link;
    busy.caoZuoZhongEnable();
    const answer = await this.loadAnswer(getWeatherInfo, { cityName, lang: I18n.locale }, () => busy.hide());
    busy.hide();
    if (cityName !== this.requestedCity) return;
    this.requestedCity = undefined;
    this.forecastCity = cityName;
    this.state.forecast = parseForecast(answer?.result);
  }

  cityModalShow() {
    this.navigation.navigate('SheBeiCaoZuoIndexWeatherLocationScreen', { params: this.params });
  }

  /** The first zone stands for "none chosen". */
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
    return this.model.subpages.map(name => ({ ...subpages[name], open: () => this.openSubpage(name) }));
  }

  private openSubpage(name: SubpageName) {
    const { params, lightParams } = this;
    const routeParams = name === 'chat' ? { ...params } : name === 'light' ? { params, lightParams } : { params };
    this.navigation.navigate(subpages[name].route, routeParams);
  }
}
