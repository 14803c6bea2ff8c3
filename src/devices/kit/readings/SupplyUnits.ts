/** The model and the temperature unit of a power supply, for subpages of the supply's screen. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { parseSupplyStatus, type SupplyValues } from './registers';

export interface SupplyStatusParams {
  /** The supply's status array when the subpage was opened. Contains placeholders if the supply hadn't reported yet. */
  powerReadParam: readonly unknown[];
  /**
   * Resolves to the first reported status array. Only set if the supply hadn't reported when the subpage was opened.
   */
  firstStatus?: Promise<readonly unknown[]>;
  /**
   * Returns the last reported status array. Without it, the subpage doesn't notice a change of the temperature unit.
   */
  getStatus?: () => readonly unknown[];
}

function parseUnits(status: unknown): SupplyValues {
  const { model, 'F-C': fahrenheit } = parseSupplyStatus(status);
  return { model, 'F-C': fahrenheit };
}

export class SupplyUnits {
  private readonly state;

  constructor(private readonly screen: Screen<SupplyStatusParams>) {
    const { powerReadParam, firstStatus } = screen.params;
    this.state = observableState({ units: firstStatus ? undefined : parseUnits(powerReadParam) });
    void firstStatus?.then(status => (this.state.units = parseUnits(status)));
  }

  /**
   * `undefined` until the supply's first report. Don't guess the model until then: small and big models scale currents
   * differently, so a command could set ten times the current.
   */
  get reportedUnits(): SupplyValues | undefined {
    const { getStatus } = this.screen.params;
    const { units } = this.state;
    if (!units || !getStatus) return units;
    return parseUnits(getStatus());
  }
}
