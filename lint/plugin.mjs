/** The project's own rules for oxlint. */
import { hermes } from './hermes.mjs';
import { rooms } from './rooms.mjs';

export default { meta: { name: 'house' }, rules: { hermes, rooms } };
