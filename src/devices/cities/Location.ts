/** The city picker: tells a device the city that the user has found or picked before. */
import { Screen, watched } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { mqttClient, mqttInit } from '../../shell/links/mqtt';
import { escaped } from '../../shell/backEnd/rest';
import { citySearchStorage } from '../../shell/storage';
import { type City, nameOf, searchCities, storedCities } from './cities';

export interface LocationParams {
  params: { shebeiValue: { macAddress: string } };
  /** The word before the MAC; "APPWT" unless told otherwise. */
  topic: string;
  /** Runs once when the picker closes, with or without a pick. */
  callback: () => void;
}

export class Location extends Screen<LocationParams> {
  private readonly topic = `${this.params.topic || 'APPWT'}${this.params.params!.shebeiValue.macAddress}`;
  readonly state = watched({
    text: '',
    results: [] as City[],
    /** Oldest first. */
    recent: [] as City[],
  });
  private loaded = Promise.resolve();

  protected override open() {
    this.loaded = citySearchStorage.load({ key: 'list' }).then(
      list => void (this.state.recent = storedCities(list)),
      () => console.log('no recent cities'),
    );
  }

  protected override close() {
    this.params.callback?.();
  }

  get shown(): City[] {
    return this.state.text ? this.state.results : [...this.state.recent].reverse();
  }

  search(text: string) {
    Object.assign(this.state, { text, results: searchCities(text) });
  }

  pick(city: City) {
    Object.assign(this.state, { text: nameOf(city), results: [] });
    void this.loaded.then(() => this.remember(city));
    mqttInit(() => {
      const names = `"${escaped(city.cname)}","${escaped(city.name)}"`;
      mqttClient.send(this.topic, `{"method":"city","param":[${names}],"time":${DateUtils.getTimeStamp()}}`, 1, false);
    });
    this.place.close();
  }

  private remember(city: City) {
    if (this.state.recent.some(({ cword }) => cword === city.cword)) return;
    this.state.recent = [...this.state.recent, city];
    void citySearchStorage.save({ key: 'list', data: this.state.recent, expires: null });
  }
}
