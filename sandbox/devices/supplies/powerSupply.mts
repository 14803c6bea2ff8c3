/** The second generation of power supplies. */
import type { Family, Reaction } from '../device.mts';
import { supply, type Start } from './supply.mts';

/** Second generation. `address`: it stands behind a master unit, and only hears what is meant for its place there. */
export const powerSupply =
  ({ state: start, address = null }: Start & { address?: number | null } = {}): Family =>
  device => {
    const { state, commands } = supply(device, address ? { ...start, 39: address } : start);
    const status = () => device.say('PROWT', { method: 'pw_return', param: state, ERR: 0 });
    const meant = Object.entries<Reaction>({ ...commands(status), find: status, AutoRsp: status }).map(
      ([method, react]): [string, Reaction] => [
        method,
        heard => (heard['add'] === undefined || heard['add'] === address) && react(heard),
      ],
    );
    return {
      status,
      chip: { state, model: 32, numbering: 'current' },
      hears: { PowerRefresh: status, APPWT: Object.fromEntries(meant) },
    };
  };
