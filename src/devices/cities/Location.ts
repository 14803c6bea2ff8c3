/** The city picker: tells a device the city that the user has found or picked before. */
import { Screen, observableState } from '../../navigation/Screen';
import { mqttClient, mqttInit } from '../../shell/links/mqtt';
import { escapeJson } from '../../shell/backEnd/rest';
import { citySearchStorage, loadStoredList } from '../../shell/storage';
import { alertIfLost } from '../kit/link/alertIfLost';
import { commandText } from '../kit/link/commandTexts';
import { type City, cityName, searchCities, parseCities } from './cities';

export interface LocationParams {
  params: { shebeiValue: { macAddress: string } };
  /** The word before the MAC; "APPWT" unless told otherwise. */
  topic: string;
  /** Runs once when the picker closes, with or without a pick. */
  callback: () => void;
}

const key = 'list';

export class Location extends Screen<LocationParams> {
  private readonly topic = `${this.params.topic || 'APPWT'}${this.params.params!.shebeiValue.macAddress}`;
  readonly state = observableState({
    text: '',
    results: [] as City[],
    /** Oldest first. */
    recent: [] as City[],
  });

  protected override onOpen() {
    void loadStoredList(citySearchStorage, key).then(list => (this.state.recent = parseCities(list)));
  }

  protected override onClose() {
    this.params.callback?.();
  }

  get listedCities(): City[] {
    return this.state.text ? this.state.results : [...this.state.recent].reverse();
  }

  search(text: string) {
    Object.assign(this.state, { text, results: searchCities(text) });
  }

  selectCity(city: City) {
    Object.assign(this.state, { text: cityName(city), results: [] });
    void saveRecentCity(city);
    const names = `"${escapeJson(city.cname)}","${escapeJson(city.name)}"`;
    const send = () => void mqttClient.publish(this.topic, commandText('city', `[${names}]`), 1, false);
    alertIfLost(() => mqttInit(send));
    this.navigation.close();
  }
}

/** The list is read anew: the page may have been left before it came. */
async function saveRecentCity(city: City) {
  const list = await loadStoredList(citySearchStorage, key);
  if (!list || parseCities(list).some(({ cword }) => cword === city.cword)) return;
  void citySearchStorage.save({ key, data: [...parseCities(list), city], expires: null });
}
