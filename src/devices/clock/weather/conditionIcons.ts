/** The icon for each condition code of the weather service. */
import type { IconName } from '../../../widgets/Icon';

const [sun, cloud, night, rain, storm, snow, dust] = [
  '#f5a623',
  '#8794a6',
  '#6c72c9',
  '#2f7de1',
  '#4b5fa8',
  '#4db3dd',
  '#b8935a',
];

const iconRows: [codes: number[], IconName, color: string][] = [
  [[100], 'skySun', sun],
  [[102, 103], 'weather', sun],
  [[101], 'weather', cloud],
  [[104], 'skyCloud', cloud],
  [[150], 'skyNight', night],
  [[151, 152, 153], 'skyNightCloud', night],
  [[300, 301], 'skyShower', rain],
  [[350, 351], 'skyRain', night],
  [[302, 303], 'skyThunder', storm],
  [[304, 313], 'skyHail', storm],
  [[305, 306, 309, 314, 399], 'skyRain', rain],
  [[307, 315], 'skyDownpour', rain],
  [[308, 310, 311, 312, 316, 317, 318], 'skyDownpour', storm],
  [[400, 401, 407, 408, 499], 'skySnow', snow],
  [[402, 403, 409, 410], 'skyHeavySnow', snow],
  [[404, 405, 406], 'skySleet', snow],
  [[456], 'skySleet', night],
  [[457], 'skySnow', night],
  [[500, 501, 509, 510, 514, 515], 'skyFog', cloud],
  [[502, 511, 512, 513], 'skyHaze', dust],
  [[503, 504, 507, 508], 'skyDust', dust],
  [[800], 'moonNew', night],
  [[801], 'moonWaxingCrescent', night],
  [[802], 'moonFirstQuarter', night],
  [[803], 'moonWaxingGibbous', night],
  [[804], 'moonFull', sun],
  [[805], 'moonWaningGibbous', night],
  [[806], 'moonLastQuarter', night],
  [[807], 'moonWaningCrescent', night],
  [[900], 'skyHeat', '#d9483b'],
  [[999], 'help', cloud],
];

export const conditionIcons = new Map(
  iconRows.flatMap(([codes, name, color]) => codes.map(code => [code, { name, color }] as const)),
);
