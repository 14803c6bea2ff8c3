/** Charts, gauges and the web chart. */
import { WaveBar } from '../../src/widgets/charts/live/WaveBar';
import { colors } from '../../src/widgets/theme';
import { exhibit, type Exhibit } from '../exhibit';

/**
 * Because `chosen` is spread after `color`, an option named `color` added here would replace the
 * accent colour instead of being ignored.
 */
export const charts: Exhibit[] = [
  exhibit(
    'WaveBar',
    { dutyCycle: [50, 0, 25, 100], phase: [0, 90, -90], periodCount: [3, 6], height: [80, 20] },
    chosen => <WaveBar color={colors.accent} {...chosen} />,
  ),
];
