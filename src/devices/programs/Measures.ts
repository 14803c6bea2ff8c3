/** What a screen needs to know of its device to show and take values, and hands on to the screens above it. */
import { type Screen, watched } from '../../navigation/Screen';
import { t, type TextKey } from '../../shell/i18n';
import { unitSign } from '../kit/readings/degrees';
import { decimalsOf } from '../kit/readings/registers';
import { SupplyUnits } from '../kit/readings/SupplyUnits';
import { AiListType, type Count, countOf } from '../kit/readings/counts';
import type { ProgramParams } from './sides';

export class Measures {
  readonly state: { unit: string | undefined; count: Count | undefined };
  private readonly params: Partial<ProgramParams>;
  /** Only above a supply that had not reported when this screen opened. */
  private readonly late: SupplyUnits | undefined;

  constructor(screen: Screen<ProgramParams>) {
    const { unit, count, firstStatus } = (this.params = screen.params);
    this.state = watched({ unit, count });
    this.late = firstStatus && new SupplyUnits(screen);
  }

  /** Nothing until the supply has reported, for a guess could set ten times the current. */
  get currentDecimals(): number | undefined {
    if (!this.late) return this.params.fixNumber === 100 ? 2 : 3;
    return this.late.known && decimalsOf(this.late.known, 'current');
  }

  get mark(): string {
    return unitSign(this.state.unit);
  }

  label(temperature: TextKey, humidity: TextKey): string {
    return t(this.state.unit === '%' ? humidity : temperature);
  }

  /** Takes the action rows' pair from a reply to "rAiTotal". */
  readonly counted = (pairs: unknown[]): void => {
    this.state.count = countOf(pairs, AiListType.actions) ?? this.state.count;
  };

  get handOn(): Partial<ProgramParams> {
    const { macAddress, connType, fixNumber, firstStatus } = this.params;
    const decimals = this.late && this.currentDecimals;
    const scale = decimals ? { fixNumber: 10 ** decimals } : { fixNumber, firstStatus };
    return { macAddress, connType, ...scale, ...this.state };
  }
}
