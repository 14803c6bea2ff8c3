/** The units and decimals of a device's values, and the size of its action table. All program screens need them. */
import { type Screen, observableState } from '../../navigation/Screen';
import { t, type TextKey } from '../../shell/i18n';
import { unitSymbol } from '../kit/readings/temperatureUnits';
import { getRegisterDecimals } from '../kit/readings/registers';
import { SupplyUnits } from '../kit/readings/SupplyUnits';
import { AiListType, type EntryCount, parseEntryCount } from '../kit/readings/entryCounts';
import { parseShortText } from '../kit/readings/readings';
import { statusPositions } from '../kit/readings/statusPositions';
import type { ProgramParams } from './deviceFamily';

export class ProgramUnits {
  readonly state: { unit: string | undefined; count: EntryCount | undefined };
  /** Only set if the supply had not reported yet when this screen opened. */
  private readonly supplyUnits: SupplyUnits | undefined;

  constructor(private readonly screen: Screen<ProgramParams>) {
    const { unit, count, firstStatus } = screen.params;
    this.state = observableState({ unit, count });
    this.supplyUnits = firstStatus && new SupplyUnits(screen);
  }

  /**
   * The decimals of the supply's currents. `undefined` until the supply reports its model, because with a wrong guess,
   * a command could set ten times the current.
   */
  get currentDecimals(): number | undefined {
    if (!this.supplyUnits) return this.screen.params.fixNumber === 100 ? 2 : 3;
    const { reportedUnits } = this.supplyUnits;
    return reportedUnits && getRegisterDecimals(reportedUnits, 'current');
  }

  get unitSymbol(): string {
    return unitSymbol(this.state.unit);
  }

  /** Returns the second label for a regulator that measures humidity, and the first one for all others. */
  pickLabelByUnit(temperature: TextKey, humidity: TextKey): string {
    return t(this.state.unit === '%' ? humidity : temperature);
  }

  /** Reads the number of actions from a reply to "rAiTotal". */
  readonly updateActionCount = (pairs: unknown[]): void => {
    this.state.count = parseEntryCount(pairs, AiListType.actions) ?? this.state.count;
  };

  /** Reads the unit from the status of a regulator. Somebody else may change it at any time. */
  readonly updateUnit = (status: unknown[]): void => {
    this.state.unit = parseShortText(status[statusPositions.regulator.unit]) ?? this.state.unit;
  };

  /** The parameters for the program screens that this screen opens. */
  get routeParams(): Partial<ProgramParams> {
    const { macAddress, connType, fixNumber, firstStatus } = this.screen.params;
    // Once the decimals are known, the opened screen doesn't have to wait for the supply's first status.
    const decimals = this.supplyUnits && this.currentDecimals;
    const scale = decimals ? { fixNumber: 10 ** decimals } : { fixNumber, firstStatus };
    return { macAddress, connType, ...scale, ...this.state };
  }
}
