/** A phone has all of its code. */
import type { FollowNewBuild } from './newBuild';

export const followNewBuild: FollowNewBuild = async () => undefined;
