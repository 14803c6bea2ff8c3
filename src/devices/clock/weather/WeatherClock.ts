/** A weather clock's own screen: the weather of its city, what it measures, and the ways to all else that it does. */
import type { RouteName } from '../../../navigation/routes';
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { I18n, t, type TextKey } from '../../../shell/i18n';
import { text } from '../../../shell/backEnd/records';
import { settings } from '../../../shell/settings';
import type { PictureName } from '../../../widgets/Picture';
import { deviceOf } from '../../kit/binding/deviceOf';
import { flip, takeIn, turn } from '../../kit/line/turn';
import { at, is } from '../../kit/readings/readings';
import { timezoneLabel } from '../../kit/settings/timezones';
import type { DeviceParams } from '../../record';
import { ClockLine } from '../ClockLine';
import { lightOf, noLight } from '../light/lightState';
import { numberAt } from '../lists';
import { forecastOf, getWeatherInfo } from './forecast';
import type { TempUnit } from './wording';

const entries = {
  alarm: { label: 'SHOUSHI闹钟', picture: 'alarmClock', route: 'SheBeiCaoZuoIndexWeatherAlarmScreen' },
  focus: { label: 'WEATHER番茄时钟', picture: 'timer', route: 'SheBeiCaoZuoIndexWeatherTomatoScreen' },
  light: { label: 'WEATHER小夜灯', picture: 'nightLight', route: 'SheBeiCaoZuoIndexWeatherNightLightScreen' },
  theme: { label: 'WEATHER主题', picture: 'theme', route: 'SheBeiCaoZuoIndexWeatherThemeScreen' },
  chat: { label: 'WEATHER互动', picture: 'message', route: 'SheBeiCaoZuoIndexWeatherInteractionScreen' },
} satisfies Record<string, { label: TextKey; picture: PictureName; route: RouteName }>;
type Entry = keyof typeof entries;

interface Model {
  cards: ('indoor' | 'light')[];
  entries: Entry[];
  /** The product that gets a floating button back to its own screen. */
  wayBackFor?: string;
}
export const models = {
  clock: { cards: ['indoor', 'light'], entries: ['alarm', 'focus', 'light', 'theme', 'chat'] },
  /** The clock display of a power supply. */
  supply: {
    cards: [],
    entries: ['alarm', 'focus', 'theme', 'chat'],
    wayBackFor: settings.products.displayPowerSupplyProductId,
  },
} satisfies Record<string, Model>;

export class WeatherClock extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly state = watched({
    /** The clock has said something. */
    init: false,
    cityName: settings.defaultCity.zh,
    utc: '--',
    nowTemp: undefined as number | undefined,
    nowHumidity: undefined as number | undefined,
    tempUnit: '℃' as TempUnit,
    forecast: forecastOf(undefined),
    lightVal: 0,
    /** Nothing until the clock has told. */
    lightOpen: undefined as boolean | undefined,
    choosingZone: false,
  });
  private lightParams: unknown = noLight;
  /** The city whose weather is shown, and the one that is being asked for. */
  private forecastCity = '';
  private askedCity?: string;
  /** A page may lie open over night. */
  private forecastIsOld = true;

  readonly line: ClockLine = new ClockLine(this, this.device.macAddress, {
    subscribes: { returnisonline: 0, returnversion: 1, returnupdate: 1, PROWT: 1 },
    asks: () => {
      this.forecastIsOld = true;
      this.line.ask('front', 'light');
    },
    lacks: () => !this.state.init,
    anyReport: () => {
      this.state.init = true;
      this.line.busy.answered();
    },
    reports: { front: ({ param }) => this.takeFront(param), light: ({ param }) => this.takeLight(param) },
  });

  constructor(
    place: Place<DeviceParams>,
    readonly model: Model,
  ) {
    super(place);
  }

  protected override open() {
    this.place.setParams({ navigateCaoZuoPress: () => this.openSettings() });
    this.line.open();
    this.limit(10_000, () => {
      if (this.state.init) return;
      this.state.init = true;
      this.toast(t('WEATHER连接超时'));
      this.later(500, () => this.place.close());
    });
  }

  private openSettings() {
    this.place.navigate('SheBeiCaoZuoIndexWeatherConfigScreen', { ...this.params, shebeiValue: this.device });
  }

  private takeFront(param: unknown) {
    const utc = timezoneLabel(at(param, 1));
    if (utc === '--') return;
    const shown = this.state.cityName;
    const names = { zh: text(at(param, 0)), en: text(at(param, 5)) };
    const unit = at(param, 4);
    Object.assign(this.state, {
      cityName: names[I18n.locale] || settings.defaultCity[I18n.locale],
      utc,
      nowTemp: numberAt(param, 2),
      nowHumidity: numberAt(param, 3),
      tempUnit: unit === undefined ? this.state.tempUnit : is(unit, 0) ? '℃' : '℉',
    });
    // The name shown in English never equals the Chinese one: there, every report asks for the weather.
    if (shown !== names.zh || this.forecastIsOld) void this.get7DayWeather();
  }

  private takeLight(param: unknown) {
    const light = lightOf(param);
    if (!light) return;
    this.lightParams = param;
    takeIn(this.state, { lightVal: Math.trunc(light.color.v), lightOpen: light.on });
  }

  private async get7DayWeather() {
    const { cityName } = this.state;
    if (cityName !== this.forecastCity) this.state.forecast = forecastOf(undefined);
    if (cityName === this.askedCity) return;
    this.askedCity = cityName;
    this.forecastIsOld = false;
    const { busy } = this.line;
    busy.caoZuoZhongEnable();
    const answer = await this.askToRead(getWeatherInfo, { cityName, lang: I18n.locale }, () => busy.answered());
    busy.answered();
    if (cityName !== this.askedCity) return;
    this.askedCity = undefined;
    this.forecastCity = cityName;
    this.state.forecast = forecastOf(answer?.result);
  }

  cityModalShow() {
    this.place.navigate('SheBeiCaoZuoIndexWeatherLocationScreen', { params: this.params });
  }

  /** The first zone stands for "none chosen". */
  chooseZone(index: number) {
    this.state.choosingZone = false;
    if (index) this.line.commonSingleMessage('utc', index);
  }

  switchLight() {
    flip(this, this.state, 'lightOpen', to => this.line.commonSingleMessage('lightsw', to));
  }

  changeLight(brightness: number) {
    turn(this, this.state, 'lightVal', brightness, () => this.line.commonSingleMessage('lightlv', brightness));
  }

  get entries() {
    return this.model.entries.map(entry => ({ ...entries[entry], open: () => this.enter(entry) }));
  }

  private enter(entry: Entry) {
    const { params, lightParams } = this;
    const handedOver = entry === 'chat' ? { ...params } : entry === 'light' ? { params, lightParams } : { params };
    this.place.navigate(entries[entry].route, handedOver);
  }
}
