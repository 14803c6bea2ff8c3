/** The list of cities for the city picker, with their names and the search. */
import { I18n } from '../../shell/i18n';
import { parseRecords, asText } from '../../shell/backEnd/records';
import { worldCities } from './worldCities';

/** All names are without spaces. */
export interface City {
  /** The English name. */
  name: string;
  /** The Chinese name. */
  cname: string;
  /**
   * The English names of the city and its country, such as "ViennaAustria". If the country has several cities of that
   * name, the state or province is in between: "PortlandOregon,UnitedStates".
   */
  word: string;
  /** The Chinese names of the city, the state or province (if needed) and the country. */
  cword: string;
  /** `word` in upper case. */
  sword: string;
}

export const cities: City[] = [];
/** The English and Chinese name of each city in upper case, in the order of `cities`. Without the country. */
const upperCaseNames: string[] = [];

for (const [country, ccountry, rows] of worldCities)
  for (const row of rows.split('|')) {
    const [name = '', cname = '', region, cregion = ''] = row.split(' ');
    const word = name + (region ? `${region},` : '') + country;
    cities.push({ name, cname, word, cword: cname + cregion + ccountry, sword: word.toUpperCase() });
    // Chinese has no upper case. Android is slow to convert a text with Chinese characters.
    upperCaseNames.push(`${name.toUpperCase()} ${cname}`);
  }

/** Finds cities by their name, country, state or province. Cities whose own name matches come first. */
export function searchCities(typed: string): City[] {
  if (!typed) return [];
  const query = typed.toUpperCase().replace(/\s/g, '');
  const byName: City[] = [];
  const byCountry: City[] = [];
  cities.forEach((city, index) => {
    const matches = city.sword.includes(query) || city.cword.includes(query);
    if (!matches) return;
    if (upperCaseNames[index]!.includes(query)) byName.push(city);
    else byCountry.push(city);
  });
  return byName.concat(byCountry);
}

export const parseCities = (list: unknown): City[] =>
  parseRecords<City>(list, { name: asText, cname: asText, word: asText, cword: asText, sword: asText });

export const cityName = (city: City): string => (I18n.locale === 'en' ? city.name : city.cname);

export const countryName = (city: City): string =>
  (I18n.locale === 'en' ? city.word : city.cword).replace(cityName(city), '');
