/** The wire between a module and its supply: nothing goes over it unless both use the same rate and address. */
import type { Device, Reaction } from '../device.mts';
import { at } from './registers.mts';
import type { Supply } from './supply.mts';

export interface BusSettings {
  BaudRate: number;
  SlaveAdd: number;
}

const NO_ANSWER = 5;

/** `wrong`: where the module starts with other settings than the supply's own. */
export function bus(device: Device, supply: Supply, wrong: Partial<BusSettings> = {}) {
  const own = { BaudRate: supply.state[at.BaudRate]!, SlaveAdd: supply.state[at.SlaveAdd]! };
  const module = { ...own, ...wrong };
  const works = () => module.BaudRate === own.BaudRate && module.SlaveAdd === own.SlaveAdd;
  const poll = () => {
    if (works()) supply.live();
  };

  // Against what it saw last time, so that a change which a phone nearby has heard first still reaches the broker.
  const seen = [...supply.state];
  device.live(seen, () => {
    poll();
    Object.assign(seen, supply.state);
  });

  return {
    /** What the module is set to. */
    module,
    poll,
    error: () => (works() ? 0 : NO_ANSWER),
    /** These reactions as far as they get through; `otherwise` is what the module does in their place. */
    across: (reactions: Record<string, Reaction>, otherwise = () => {}) =>
      Object.fromEntries(
        Object.entries(reactions).map(([name, react]): [string, Reaction] => [
          name,
          heard => (works() ? react(heard) : otherwise()),
        ]),
      ),
    controls: {
      ...supply.controls(() => device.report()),
      /** Somebody changes rate or address on the supply's own keys. */
      bus(settings: Partial<BusSettings>) {
        Object.assign(own, settings);
        device.report();
      },
    },
  };
}
