/** The gains of a speaker's equaliser. They go out together, so a band stays where it was put while earlier answers come. */
import { type Screen, watched } from '../../navigation/Screen';
import { Chosen } from '../kit/line/Chosen';

export class Equalizer {
  /** In dB, the lowest band first; nothing until the speaker has told. */
  readonly state = watched({ gains: undefined as readonly number[] | undefined });
  private readonly moved: Chosen<number, number>;

  constructor(
    screen: Screen,
    /** Asks the speaker for its gains. */
    ask: () => void,
  ) {
    this.moved = new Chosen(screen, ask);
  }

  told(gains: readonly number[]): void {
    const shown = this.state.gains;
    this.state.gains = gains.map((gain, band) => this.moved.after(band, gain, shown?.[band]));
  }

  /** Gives what goes out. */
  move(band: number, to: number): readonly number[] | undefined {
    const gains = this.state.gains?.map((old, n) => (n === band ? to : old));
    if (!gains) return undefined;
    this.moved.made(band, to);
    return (this.state.gains = gains);
  }

  /** Whatever the speaker tells next counts. */
  letGo(): void {
    this.state.gains?.forEach((_, band) => this.moved.forget(band));
  }
}
