/** The project's own rules for oxlint. */
import { hermes } from './hermes.mjs';
import { readers } from './readers.mjs';
import { rooms } from './rooms.mjs';

export default { meta: { name: 'house' }, rules: { hermes, readers, rooms } };
