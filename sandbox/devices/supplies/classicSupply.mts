/** The first generation of power supplies. */
import type { Family } from '../device.mts';
import { supply, type Start } from './supply.mts';

/** First generation. `err` not 0: the module cannot read the supply. */
export const classicSupply =
  ({ state: start, err = 0 }: Start & { err?: number } = {}): Family =>
  device => {
    const { state, commands } = supply(device, start);
    const status = () => device.say('PowerRead', { param: state.slice(0, 35), ERR: err });
    return {
      status,
      chip: { state, model: 32, numbering: 'older' },
      hears: { PowerRefresh: status, PowerWrite: commands(status) },
    };
  };
