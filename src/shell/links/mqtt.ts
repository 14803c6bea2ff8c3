/**
 * The app's client for the broker: connects it, reconnects it while an account is signed in, and runs callbacks that
 * wait for the connection.
 */
import { onPossibleDisconnect } from '../../platform/network/onPossibleDisconnect';
import { emit } from '../events';
import { runEvery, runAfter, startStopwatch, timeSinceReturn } from '../../platform/timers';
import { rollBackIfLost, getRollbackOfCurrentCommand } from './optimisticUpdates';
import { MqttConnection } from './MqttConnection';
import { settings } from '../settings';

export const mqttClient = new MqttConnection(settings.broker);

/**
 * How long a callback may wait for the connection, in ms. A user no longer expects a command to have an effect after
 * this time.
 */
const maxWaitTime = 5000;
/**
 * How long the phone may need to find its network again after the app's return from the background, in ms. During this
 * time, a failed attempt to connect doesn't mean that there is no network.
 */
const networkRecoveryTime = 5000;

interface WaitingCallback {
  callback: () => void;
  /** The link of the screen that sends this command. Only set if this link can also use Bluetooth or the LAN. */
  sender?: object;
  rollBack?: ReturnType<typeof getRollbackOfCurrentCommand>;
  /** Returns the time since the callback started to wait, in ms. */
  age: () => number;
  stopWaiting: () => void;
}
const waitingCallbacks = new Set<WaitingCallback>();
let isConnecting = false;
let isSignedOut = false;

/**
 * Runs the callback as soon as the client is connected to the broker, and connects the client if necessary.
 *
 * If this fails or takes longer than `maxWaitTime`, the callback never runs, and the optimistic updates for its
 * commands are rolled back. With a `sender`, `runWaitingCommands` can run the callback without the broker.
 */
export function mqttInit(callback?: () => void, sender?: object): void {
  if (mqttClient.isConnected()) return runSafely(callback);
  const rollBack = getRollbackOfCurrentCommand();
  if (isSignedOut) return rollBack?.();
  if (callback) {
    const entry: WaitingCallback = {
      callback,
      sender,
      rollBack,
      age: startStopwatch(),
      stopWaiting: runAfter(maxWaitTime, () => rollBackCallbacks([entry])),
    };
    waitingCallbacks.add(entry);
    rollBack?.onWaiting?.(true);
    mqttClient.skipDelay();
  }
  if (isConnecting) return;
  isConnecting = true;
  void connectAndNotify();
}

/**
 * Call this after a sign-in or sign-out. It ends the subscriptions of the previous account. After a sign-out, the
 * client stays disconnected, even if screens behind the sign-in screen are still open.
 */
export function resetBrokerConnection({ isSignedIn }: { isSignedIn: boolean }): void {
  isSignedOut = !isSignedIn;
  rollBackCallbacks([...waitingCallbacks]);
  // Without subscriptions, the new account can use the same connection.
  if (isSignedIn && !mqttClient.hasSubscriptions) return;
  mqttClient.disconnect();
}

/**
 * Removes callbacks that will never run, and rolls back their optimistic updates. Begins with the newest one, because
 * the old value that its rollback restores may itself come from an earlier optimistic update.
 */
function rollBackCallbacks(entries: WaitingCallback[]): void {
  for (const entry of entries.toReversed()) {
    entry.stopWaiting();
    if (waitingCallbacks.delete(entry)) runSafely(entry.rollBack);
  }
}

/** Connects the client, runs the waiting callbacks and emits "mqttChongLian" ("MQTT reconnected"). */
async function connectAndNotify(): Promise<void> {
  const isConnected = await mqttClient.connect().then(
    () => true,
    () => false,
  );
  isConnecting = false;
  if (!isConnected) {
    // During the `networkRecoveryTime`, the callbacks keep waiting: `startReconnectCheck` soon tries again.
    if (timeSinceReturn() >= networkRecoveryTime) rollBackCallbacks([...waitingCallbacks]);
    return;
  }
  runCallbacks([...waitingCallbacks]);
  emit('mqttChongLian');
  mqttClient.resubscribe();
}

/** Runs the waiting callbacks of a link that can now send over Bluetooth or the LAN instead. */
export const runWaitingCommands = (sender: object): void =>
  runCallbacks([...waitingCallbacks].filter(entry => entry.sender === sender));

function runCallbacks(entries: WaitingCallback[]): void {
  // Timers stop while the app is in the background, so some callbacks may have waited for too long.
  rollBackCallbacks(entries.filter(({ age }) => age() > maxWaitTime));
  const remainingEntries = entries.filter(entry => waitingCallbacks.has(entry));
  for (const entry of remainingEntries) {
    entry.stopWaiting();
    waitingCallbacks.delete(entry);
    entry.rollBack?.onWaiting?.(false);
    rollBackIfLost({ send: () => runSafely(entry.callback), onLost: () => entry.rollBack?.() });
  }
}

function runSafely(callback?: () => void): void {
  try {
    callback?.();
  } catch (error) {
    console.error('after connecting', error);
  }
}

/**
 * Keeps the client connected for as long as the app runs. The check runs every second, after a change of network, and
 * when the app returns to the foreground.
 */
export function startReconnectCheck(): void {
  const reconnectIfNeeded = () => {
    if (isSignedOut || mqttClient.isConnected()) return;
    console.log('尝试了一次重新连接');
    mqttInit();
  };
  onPossibleDisconnect(() => {
    mqttClient.checkConnection();
    reconnectIfNeeded();
    emit('lineInDoubt');
  });
  runEvery(1000, reconnectIfNeeded);
}
