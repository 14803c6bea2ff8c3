/** What a screen needs to know of its device to show and take values, and hands on to the screens above it. */
import { type Screen, observableState } from '../../navigation/Screen';
import { t, type TextKey } from '../../shell/i18n';
import { unitSymbol } from '../kit/readings/degrees';
import { registerDecimals } from '../kit/readings/registers';
import { SupplyUnits } from '../kit/readings/SupplyUnits';
import { AiListType, type Count, parseCount } from '../kit/readings/counts';
import type { ProgramParams } from './deviceFamily';

export class ProgramUnits {
  readonly state: { unit: string | undefined; count: Count | undefined };
  private readonly params: Partial<ProgramParams>;
  /** Only above a supply that had not reported when this screen opened. */
  private readonly supplyUnits: SupplyUnits | undefined;

  constructor(screen: Screen<ProgramParams>) {
    const { unit, count, firstStatus } = (this.params = screen.params);
    this.state = observableState({ unit, count });
    this.supplyUnits = firstStatus && new SupplyUnits(screen);
  }

  /** Nothing until the supply has reported, for a guess could set ten times the current. */
  get currentDecimals(): number | undefined {
    if (!this.supplyUnits) return this.params.fixNumber === 100 ? 2 : 3;
    return this.supplyUnits.reported && registerDecimals(this.supplyUnits.reported, 'current');
  }

  get unitSymbol(): string {
    return unitSymbol(this.state.unit);
  }

  quantityLabel(temperature: TextKey, humidity: TextKey): string {
    return t(this.state.unit === '%' ? humidity : temperature);
  }

  /** Takes the action rows' pair from a reply to "rAiTotal". */
  readonly applyCounts = (pairs: unknown[]): void => {
    this.state.count = parseCount(pairs, AiListType.actions) ?? this.state.count;
  };

  get routeParams(): Partial<ProgramParams> {
    const { macAddress, connType, fixNumber, firstStatus } = this.params;
    const decimals = this.supplyUnits && this.currentDecimals;
    const scale = decimals ? { fixNumber: 10 ** decimals } : { fixNumber, firstStatus };
    return { macAddress, connType, ...scale, ...this.state };
  }
}
