/** Does nothing on a phone, where all code is part of the installed app. */
import type { ReloadIfNewBuild } from './reloadIfNewBuild';

export const reloadIfNewBuild: ReloadIfNewBuild = async () => undefined;
