/** The city picker: tells a device the city that the user has found or picked before. */
import { Screen, watched } from '../../navigation/Screen';
import { mqttClient, mqttInit } from '../../shell/links/mqtt';
import { escaped } from '../../shell/backEnd/rest';
import { citySearchStorage, storedList } from '../../shell/storage';
import { sayIfLost } from '../kit/line/sayIfLost';
import { commandText } from '../kit/line/texts';
import { type City, nameOf, searchCities, storedCities } from './cities';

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
  readonly state = watched({
    text: '',
    results: [] as City[],
    /** Oldest first. */
    recent: [] as City[],
  });

  protected override open() {
    void storedList(citySearchStorage, key).then(list => (this.state.recent = storedCities(list)));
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
    void remember(city);
    const names = `"${escaped(city.cname)}","${escaped(city.name)}"`;
    const send = () => void mqttClient.publish(this.topic, commandText('city', `[${names}]`), 1, false);
    sayIfLost(() => mqttInit(send));
    this.place.close();
  }
}

/** The list is read anew: the page may have been left before it came. */
async function remember(city: City) {
  const list = await storedList(citySearchStorage, key);
  if (!list || storedCities(list).some(({ cword }) => cword === city.cword)) return;
  void citySearchStorage.save({ key, data: [...storedCities(list), city], expires: null });
}
