/** The cities that a device can be set to, and how they are searched and named. */
import { I18n } from '../../shell/i18n';
import { parseRecords, asText } from '../../shell/backEnd/records';
import { worldCities } from './worldCities';

/** No field holds a blank. */
export interface City {
  name: string;
  cname: string;
  /** The name followed by the country's; between them the state's or province's, where cities of a country share a name. */
  word: string;
  cword: string;
  /** `word` in upper case. */
  sword: string;
}

export const cities: City[] = [];
/** Each row's own two names in upper case, made once and not for each keystroke. */
const upperCaseNames: string[] = [];

for (const [country, ccountry, rows] of worldCities)
  for (const row of rows.split('|')) {
    const [name = '', cname = '', region, cregion = ''] = row.split(' ');
    const word = name + (region ? `${region},` : '') + country;
    cities.push({ name, cname, word, cword: cname + cregion + ccountry, sword: word.toUpperCase() });
    upperCaseNames.push(`${name} ${cname}`.toUpperCase());
  }

/** Cities that are called so come before those that only lie in such a country. */
export function searchCities(typed: string): City[] {
  if (!typed) return [];
  const query = typed.toUpperCase().replace(/\s/g, '');
  const byName: City[] = [];
  const byCountry: City[] = [];
  cities.forEach((city, row) => {
    if (city.sword.includes(query) || city.cword.includes(query))
      (upperCaseNames[row]!.includes(query) ? byName : byCountry).push(city);
  });
  return byName.concat(byCountry);
}

export const parseCities = (list: unknown): City[] =>
  parseRecords<City>(list, { name: asText, cname: asText, word: asText, cword: asText, sword: asText });

export const cityName = (city: City): string => (I18n.locale === 'en' ? city.name : city.cname);

export const countryName = (city: City): string =>
  (I18n.locale === 'en' ? city.word : city.cword).replace(cityName(city), '');
