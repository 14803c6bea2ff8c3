/** What the app asks of its connection to the broker: to be there, to run what waits for it, and to follow the account. */
import { onLineInDoubt } from '../../platform/network/lineInDoubt';
import { emit } from '../events';
import { every, later, stopwatch } from '../../platform/waiting';
import { ifLost, ifThisIsLost } from './early';
import { MqttConnection } from './mqttConnection';
import { settings } from '../settings';

export const mqttClient = new MqttConnection(settings.broker);

/** In ms: nobody expects any more that a command which waited so long still does something. */
const tooLate = 5000;

interface Waiting {
  callback: () => void;
  /** Whose order it is, where that may also go another way. */
  of?: object;
  takeBack?: ReturnType<typeof ifThisIsLost>;
  /** In ms: how long it has waited. */
  age: () => number;
  stopWaiting: () => void;
}
const waiting = new Set<Waiting>();
let running = false;
/** Nobody is signed in any more. */
let isSignedOut = false;

/**
 * Connects, then runs the callback and tells every screen with "mqttChongLian". While a connect is under way the callback
 * joins it; a connect that fails or takes too long drops it without a word. On a connected client the callback runs and
 * nobody is told.
 */
export function mqttInit(callback?: () => void, of?: object): void {
  if (mqttClient.isConnected()) return run(callback);
  const takeBack = ifThisIsLost();
  if (isSignedOut) return takeBack?.();
  if (callback) {
    const one: Waiting = {
      callback,
      of,
      takeBack,
      age: stopwatch(),
      stopWaiting: later(tooLate, () => drop([one])),
    };
    waiting.add(one);
    takeBack?.waits?.(true);
    mqttClient.hurry();
  }
  if (running) return;
  running = true;
  void connectAndTell();
}

/**
 * Somebody has signed in or out: nothing that was subscribed before is heard any more. After a sign-out nobody connects,
 * also no screen that still lies below the sign-in screen.
 */
export function followAccount(signedIn: boolean): void {
  isSignedOut = !signedIn;
  drop([...waiting]);
  if (signedIn && !mqttClient.hears) return;
  mqttClient.end();
}

/** The last first: what one took back may have been shown early itself. */
function drop(all: Waiting[]): void {
  for (const one of all.toReversed()) {
    one.stopWaiting();
    if (waiting.delete(one)) run(one.takeBack);
  }
}

async function connectAndTell(): Promise<void> {
  const connected = await mqttClient.connect().then(
    () => true,
    () => false,
  );
  running = false;
  if (!connected) return drop([...waiting]);
  sendWaiting([...waiting]);
  emit('mqttChongLian');
  mqttClient.renewKept();
}

/** Another way is there for these orders. */
export const sendAnotherWay = (of: object): void => sendWaiting([...waiting].filter(one => one.of === of));

function sendWaiting(all: Waiting[]): void {
  // A phone that was put away has stopped the timers of those that are too late.
  drop(all.filter(({ age }) => age() > tooLate));
  for (const one of all.filter(each => waiting.has(each))) {
    one.stopWaiting();
    waiting.delete(one);
    one.takeBack?.waits?.(false);
    const send = () => run(one.callback);
    ifLost(() => one.takeBack?.(), send);
  }
}

function run(callback?: () => void): void {
  try {
    callback?.();
  } catch (error) {
    console.error('after connecting', error);
  }
}

/** For the life of the process: whenever the client is down, it is asked to connect. */
export function startReconnectCheck(): void {
  const check = () => {
    if (isSignedOut || mqttClient.isConnected()) return;
    console.log('尝试了一次重新连接');
    mqttInit();
  };
  onLineInDoubt(() => {
    mqttClient.probe();
    check();
    emit('lineInDoubt');
  });
  every(1000, check);
}
