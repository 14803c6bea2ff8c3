/** The two rows that tell a device with a display where it stands. */
import type { Screen } from '../../../navigation/Screen';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { asOptionalText } from '../../../shell/backEnd/records';
import { numberOf } from '../readings/numberOf';
import { itemAt } from '../readings/readings';
import { linkRow, type ListRow, type ValueRow } from './rows';
import { timezoneLabel, timezones } from './timezones';

/** `reported` is the index that the device has told. The first zone is listed, but never sent. */
export const timezoneRow = (reported: unknown, send: (index: number) => void): ListRow => ({
  kind: 'list',
  id: 'zone',
  label: t('DIANYUAN时区'),
  value: timezoneLabel(reported),
  choices: timezones(),
  selected: numberOf(reported),
  onChoice: (index: number) => void (index && send(index)),
});

export const defaultCityName = (): string => settings.defaultCity[globals.curYuYan];

/** Of a pair, Chinese then English, the name in the app's language. */
export const localizedCityName = (cityNames: unknown): string | undefined =>
  asOptionalText(itemAt(cityNames, globals.curYuYan === 'zh' ? 0 : 1));

/** The picker tells the device by itself; `more` is its `topic` or its `callback`. */
export function cityRow({ params, navigation }: Screen, cityName: string, pickerParams?: object): ValueRow {
  const openCityPicker = () =>
    navigation.navigate('SheBeiCaoZuoIndexWeatherLocationScreen', { params: { shebeiValue: params }, ...pickerParams });
  return linkRow('city', 'DIANYUAN城市', openCityPicker, cityName);
}
