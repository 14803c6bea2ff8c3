/** Persistent storage for texts. Browsers use `localStorage`. */
export interface KeyValue {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
}

/**
 * Runs `task` if the app starts for the first time since it was installed, and resolves when that is done. An update
 * isn't an installation. Rejects if the phone can't tell. Call this before anything is read or stored.
 */
export type RunOnFirstStart = (task: () => Promise<unknown>) => Promise<unknown>;

export const keyValue = {
  get: async key => localStorage.getItem(key),
  set: async (key, value) => localStorage.setItem(key, value),
  remove: async key => localStorage.removeItem(key),
} satisfies KeyValue;

/** Like `keyValue`, but Android copies these texts to the user's next phone. */
export const copiedKeyValue: KeyValue = keyValue;

/** Does nothing: a browser deletes all data of the app together. */
export const runOnFirstStart: RunOnFirstStart = async () => undefined;
