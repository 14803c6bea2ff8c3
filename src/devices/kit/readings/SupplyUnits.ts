/** The model class and the temperature unit that a page above a supply's screen works in. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { readSupply, type SupplyValues } from './registers';

export interface SupplyStatusParams {
  /** The supply's status when the page opened; placeholders before its first report. */
  powerReadParam: readonly unknown[];
  /** Only there while the supply has not reported. */
  firstStatus?: Promise<readonly unknown[]>;
}

function parseUnits(status: unknown): SupplyValues {
  const { model, 'F-C': fahrenheit } = readSupply(status);
  return { model, 'F-C': fahrenheit };
}

export class SupplyUnits {
  private readonly state;

  constructor({ params: { powerReadParam, firstStatus } }: Screen<SupplyStatusParams>) {
    this.state = observableState({ units: firstStatus ? undefined : parseUnits(powerReadParam) });
    void firstStatus?.then(status => (this.state.units = parseUnits(status)));
  }

  /** Nothing until the supply has reported, for a guess could set ten times the current. From then on it stays. */
  get reported(): SupplyValues | undefined {
    return this.state.units;
  }
}
