/** What the app asks of its connection to the broker: to be there, to run what waits for it, and to follow the account. */
import { onPossibleDisconnect } from '../../platform/network/onPossibleDisconnect';
import { emit } from '../events';
import { runEvery, runAfter, stopwatch } from '../../platform/timers';
import { rollBackIfLost, currentRollback } from './optimistic';
import { MqttConnection } from './MqttConnection';
import { settings } from '../settings';

export const mqttClient = new MqttConnection(settings.broker);

/** In ms: nobody expects any more that a command which waited so long still does something. */
const maxWaitTime = 5000;

interface WaitingCallback {
  callback: () => void;
  /** Whose order it is, where that may also go another way. */
  sender?: object;
  rollBack?: ReturnType<typeof currentRollback>;
  /** In ms: how long it has waited. */
  age: () => number;
  stopWaiting: () => void;
}
const waitingCallbacks = new Set<WaitingCallback>();
let isConnecting = false;
/** Nobody is signed in any more. */
let isSignedOut = false;

/**
 * Connects, then runs the callback and tells every screen with "mqttChongLian". While a connect is under way the callback
 * joins it; a connect that fails or takes too long drops it without a word. On a connected client the callback runs and
 * nobody is told.
 */
export function mqttInit(callback?: () => void, sender?: object): void {
  if (mqttClient.isConnected()) return runSafely(callback);
  const rollBack = currentRollback();
  if (isSignedOut) return rollBack?.();
  if (callback) {
    const entry: WaitingCallback = {
      callback,
      sender,
      rollBack,
      age: stopwatch(),
      stopWaiting: runAfter(maxWaitTime, () => rollBackWaiting([entry])),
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
 * Somebody has signed in or out: nothing that was subscribed before is heard any more. After a sign-out nobody connects,
 * also no screen that still lies below the sign-in screen.
 */
export function resetForAccount(signedIn: boolean): void {
  isSignedOut = !signedIn;
  rollBackWaiting([...waitingCallbacks]);
  if (signedIn && !mqttClient.hasSubscriptions) return;
  mqttClient.end();
}

/** The last first: what one took back may have been shown early itself. */
function rollBackWaiting(entries: WaitingCallback[]): void {
  for (const entry of entries.toReversed()) {
    entry.stopWaiting();
    if (waitingCallbacks.delete(entry)) runSafely(entry.rollBack);
  }
}

async function connectAndNotify(): Promise<void> {
  const isConnected = await mqttClient.connect().then(
    () => true,
    () => false,
  );
  isConnecting = false;
  if (!isConnected) return rollBackWaiting([...waitingCallbacks]);
  runWaiting([...waitingCallbacks]);
  emit('mqttChongLian');
  mqttClient.resubscribe();
}

/** Another way is there for these orders. */
export const sendOverOtherTransport = (sender: object): void =>
  runWaiting([...waitingCallbacks].filter(entry => entry.sender === sender));

function runWaiting(entries: WaitingCallback[]): void {
  // A phone that was put away has stopped the timers of those that are too late.
  rollBackWaiting(entries.filter(({ age }) => age() > maxWaitTime));
  for (const entry of entries.filter(each => waitingCallbacks.has(each))) {
    entry.stopWaiting();
    waitingCallbacks.delete(entry);
    entry.rollBack?.onWaiting?.(false);
    const send = () => runSafely(entry.callback);
    rollBackIfLost(() => entry.rollBack?.(), send);
  }
}

function runSafely(callback?: () => void): void {
  try {
    callback?.();
  } catch (error) {
    console.error('after connecting', error);
  }
}

/** For the life of the process: whenever the client is down, it is asked to connect. */
export function startReconnectCheck(): void {
  const reconnectIfNeeded = () => {
    if (isSignedOut || mqttClient.isConnected()) return;
    console.log('尝试了一次重新连接');
    mqttInit();
  };
  onPossibleDisconnect(() => {
    mqttClient.probe();
    reconnectIfNeeded();
    emit('lineInDoubt');
  });
  runEvery(1000, reconnectIfNeeded);
}
