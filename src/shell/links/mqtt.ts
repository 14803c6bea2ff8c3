/** What the app asks of its connection to the broker: to be there, to run what waits for it, and to follow the account. */
import { onLineInDoubt } from '../../platform/network/lineInDoubt';
import { emit } from '../events';
import { ifLost, ifThisIsLost } from './early';
import { MqttConnection } from './mqttConnection';
import { settings } from '../settings';

export const mqttClient = new MqttConnection(settings.broker);

/** In ms: nobody expects any more that a command which waited so long still does something. */
const tooLate = 15_000;

interface Waiting {
  callback: () => void;
  takeBack?: () => void;
  patience: ReturnType<typeof setTimeout>;
}
const waiting = new Set<Waiting>();
let running = false;
/** Nobody is signed in any more. */
let away = false;

/**
 * Connects, then runs the callback and tells every screen with "mqttChongLian". While a connect is under way the callback
 * joins it; a connect that fails or takes too long drops it without a word. On a connected client the callback runs and
 * nobody is told.
 */
export function mqttInit(callback?: () => void): void {
  if (mqttClient.isConnected()) return run(callback);
  const takeBack = ifThisIsLost();
  if (away) return takeBack?.();
  if (callback) {
    const patience = setTimeout(() => drop([one]), tooLate);
    const one: Waiting = { callback, takeBack, patience };
    waiting.add(one);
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
  away = !signedIn;
  if (signedIn && !mqttClient.hears) return;
  drop([...waiting]);
  mqttClient.end();
}

/** The last first: what one took back may have been shown early itself. */
function drop(all: Waiting[]): void {
  for (const one of all.toReversed()) {
    clearTimeout(one.patience);
    if (waiting.delete(one)) run(one.takeBack);
  }
}

async function connectAndTell(): Promise<void> {
  const connected = await mqttClient.connect().then(
    () => true,
    () => false,
  );
  running = false;
  const all = [...waiting];
  if (!connected) return drop(all);
  waiting.clear();
  for (const { callback, takeBack, patience } of all) {
    clearTimeout(patience);
    const send = () => run(callback);
    if (takeBack) ifLost(takeBack, send);
    else send();
  }
  emit('mqttChongLian');
  mqttClient.renewKept();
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
  onLineInDoubt(() => mqttClient.probe());
  setInterval(() => {
    if (away || mqttClient.isConnected()) return;
    console.log('尝试了一次重新连接');
    mqttInit();
  }, 1000);
}
