/** A phone has all of its code. */
import type { ReloadIfNewBuild } from './reloadIfNewBuild';

export const reloadIfNewBuild: ReloadIfNewBuild = async () => undefined;
