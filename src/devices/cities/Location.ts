/** The city picker. It sends the selected city to a device. */
import { Screen, observableState } from '../../navigation/Screen';
import { mqttClient, mqttInit } from '../../shell/links/mqtt';
import { escapeJson } from '../../shell/backEnd/rest';
import { citySearchStorage, loadStoredList } from '../../shell/storage';
import { alertIfLost } from '../kit/link/alertIfLost';
import { formatCommand } from '../kit/link/commandTexts';
import { type City, cityName, searchCities, parseCities } from './cities';

export interface LocationParams {
  /** `shebeiValue` is the device that gets the city. */
  params: { shebeiValue?: { macAddress?: string } };
  /** The part of the MQTT topic before the device's MAC address. "APPWT" by default. */
  topic: string;
  /** Runs when the picker closes, even if no city was selected. */
  callback: () => void;
}

const storageKey = 'list';

export class Location extends Screen<LocationParams> {
  private readonly topic = `${this.params.topic || 'APPWT'}${this.params.params!.shebeiValue!.macAddress}`;
  readonly state = observableState({
    /** The search text. */
    text: '',
    results: [] as City[],
    /** The cities that were selected before, oldest first. */
    recent: [] as City[],
  });

  protected override onOpen() {
    void loadStoredList(citySearchStorage, storageKey).then(list => (this.state.recent = parseCities(list)));
  }

  protected override onClose() {
    this.params.callback?.();
  }

  /** The search results, or the recent cities while the search text is empty. */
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
    const send = () => void mqttClient.publish(this.topic, formatCommand('city', `[${names}]`));
    alertIfLost(() => mqttInit(send));
    this.navigation.close();
  }
}

/**
 * Adds the city to the stored list. Loads the list first, because the user may select a city before `onOpen` has loaded
 * it.
 */
async function saveRecentCity(city: City) {
  const list = await loadStoredList(citySearchStorage, storageKey);
  // The list can't be read. Saving a new list would delete the stored cities.
  if (!list) return;
  const recentCities = parseCities(list);
  const isStored = recentCities.some(({ cword }) => cword === city.cword);
  if (!isStored) void citySearchStorage.save({ key: storageKey, data: [...recentCities, city], expires: null });
}
