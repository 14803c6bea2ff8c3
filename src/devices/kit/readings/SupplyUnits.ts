/** The model class and the temperature unit that a page above a supply's screen works in. */
import { type Screen, watched } from '../../../navigation/Screen';
import { readSupply, type Supply } from './registers';

export interface StatusParams {
  /** The supply's status when the page opened; placeholders before its first report. */
  powerReadParam: readonly unknown[];
  /** Only there while the supply has not reported. */
  firstStatus?: Promise<readonly unknown[]>;
}

function unitsOf(status: unknown): Supply {
  const { model, 'F-C': fahrenheit } = readSupply(status);
  return { model, 'F-C': fahrenheit };
}

export class SupplyUnits {
  private readonly state;

  constructor({ params: { powerReadParam, firstStatus } }: Screen<StatusParams>) {
    this.state = watched({ units: firstStatus ? undefined : unitsOf(powerReadParam) });
    void firstStatus?.then(status => (this.state.units = unitsOf(status)));
  }

  /** Nothing until the supply has reported, for a guess could set ten times the current. From then on it stays. */
  get known(): Supply | undefined {
    return this.state.units;
  }
}
