/** Settings rows for the time zone and the city of a device with a display. */
import type { Screen } from '../../../navigation/Screen';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { settings } from '../../../shell/settings';
import { asOptionalText } from '../../../shell/backEnd/records';
import { parseNumber } from '../readings/parseNumber';
import { itemAt } from '../readings/readings';
import { createLinkRow, type ListRow, type ValueRow } from './rows';
import { formatTimezone, timezones } from './timezones';

/**
 * `reported` is the index in `timezones` that the device has reported. Choosing the first time zone, UTC-12, sends
 * nothing.
 */
export const createTimezoneRow = (reported: unknown, send: (index: number) => void): ListRow => ({
  kind: 'list',
  id: 'zone',
  label: t('DIANYUAN时区'),
  value: formatTimezone(reported),
  choices: timezones(),
  selected: parseNumber(reported),
  onChoice(index: number) {
    if (index) send(index);
  },
});

export const getDefaultCityName = (): string => settings.defaultCity[globals.curYuYan];

/** Picks the name in the app's language from a [Chinese, English] pair. */
export const getLocalizedCityName = (cityNames: unknown): string | undefined =>
  asOptionalText(itemAt(cityNames, globals.curYuYan === 'zh' ? 0 : 1));

/**
 * Opens the city picker, a screen that sends the selected city to the device. `pickerParams` can change the `topic` of
 * this command, and add a `callback`.
 */
export function createCityRow(
  { params, navigation }: Screen<{ macAddress: string }>,
  cityName: string,
  pickerParams?: object,
): ValueRow {
  const openCityPicker = () =>
    navigation.navigate('SheBeiCaoZuoIndexWeatherLocationScreen', { params: { shebeiValue: params }, ...pickerParams });
  return createLinkRow('city', 'DIANYUAN城市', openCityPicker, cityName);
}
