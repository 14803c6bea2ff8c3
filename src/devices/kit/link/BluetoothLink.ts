/**
 * A screen's Bluetooth scan, and its connection to one device. Both end when the screen closes. Timers and
 * subscriptions that were started for a connection end with that connection.
 */
import type { Screen } from '../../../navigation/Screen';
import type { BlePeripheral } from '../../../platform/phoneProtocol';
import { runAfter, startTimeout, waitForever, delayCommand, startTimerWithCleanup } from '../../../platform/timers';
import type { BleModule, ServiceMap } from '../../../shell/links/BleModule';
import type { Peripheral } from '../../../shell/links/BleCentral';
import { asError } from '../../../shell/errors';
import { getRollbackOfCurrentCommand } from '../../../shell/links/optimisticUpdates';
import type { Subscription } from '../../../shell/events';
import type { Report } from '../../../shell/links/report';

/** An attempt to connect, and the connection that results from it. */
interface Session {
  id: string;
  isConnected: boolean;
  cleanups: Set<() => void>;
}

export class BluetoothLink {
  private session: Session | undefined;
  private scanSubscription: Subscription | undefined;
  private isClosed = false;

  constructor(
    screen: Screen,
    readonly module: BleModule<Peripheral | ServiceMap>,
    /**
     * Runs when the connection ends, unless this screen has called `disconnect`. `error` is only set if the connection
     * was lost, and not ended by another screen.
     */
    private readonly onDisconnect?: (error?: Error) => void,
  ) {
    screen.addCleanup(() => this.close());
  }

  /** The Bluetooth id of the connected device. `undefined` while this screen isn't connected. */
  get id(): string | undefined {
    return this.session?.isConnected ? this.session.id : undefined;
  }

  get isConnecting(): boolean {
    return this.session?.isConnected === false;
  }

  /** Calls `onDevice` each time a device is seen, until `stopScan` or an error. Replaces any other scan of the app. */
  scan(onDevice: (device: BlePeripheral | Error) => void): void {
    if (!this.isClosed) this.scanSubscription = this.module.manager.scan(onDevice);
  }

  stopScan(): void {
    this.scanSubscription?.remove();
  }

  /**
   * Ends the previous connection, and connects to this device. Resolves to `undefined` when it is connected, or to the
   * error if this fails. Never resolves if `disconnect` is called, or if the screen closes meanwhile.
   */
  async connect(id: string, name?: string): Promise<Error | undefined> {
    if (this.isClosed) return waitForever();
    if (this.session?.id !== id) this.disconnect();
    const session = this.startSession(id);
    const failure = await this.module.connect(id, name).then(() => undefined, asError);
    if (this.session !== session) {
      // The screen has closed, or has disconnected or connected to another device meanwhile. So end the connection that
      // was just made.
      if (!failure && this.session?.id !== id) this.disconnectDevice(id);
      return waitForever();
    }
    if (!failure) {
      this.onConnected(session);
      return undefined;
    }
    this.detach();
    // If only the discovery has failed, the device is still connected.
    this.disconnectDevice(id);
    return failure;
  }

  /** Uses a connection that already exists, as if this screen had made it. */
  adoptConnection(id: string): void {
    if (this.isClosed) return;
    this.module.peripheralId = id;
    this.onConnected(this.startSession(id));
  }

  /** Ends the timers and subscriptions of the previous connection, and prepares a new one. */
  private startSession(id: string): Session {
    this.detach();
    const session: Session = { id, isConnected: false, cleanups: new Set() };
    this.session = session;
    return session;
  }

  private onConnected(session: Session): void {
    session.isConnected = true;
    const subscription = this.module.manager.onDisconnected(session.id, error => {
      this.detach();
      this.onDisconnect?.(error);
    });
    this.addCleanup(() => subscription.remove());
  }

  /** Runs `cleanup` when the connection ends, or at once if there is none. Returns a function that runs it earlier. */
  addCleanup(cleanup: () => void): () => void {
    const cleanups = this.session?.cleanups;
    if (cleanups) cleanups.add(cleanup);
    else cleanup();
    return () => {
      const isPending = cleanups?.delete(cleanup);
      if (isPending) cleanup();
    };
  }

  /** Like `runAfter` of `Screen`, but the timer also ends with the connection. */
  runAfter(ms: number, callback: () => void): () => void {
    return startTimerWithCleanup(this, runAfter, ms, callback);
  }
  /** Like `delayCommand` of `Screen`, but the command isn't sent if the connection ends before. */
  delayCommand(ms: number, callback: () => void): () => void {
    return startTimerWithCleanup(this, delayCommand, ms, callback);
  }
  /** Like `startTimeout` of `Screen`, but the timeout also ends with the connection. */
  startTimeout(ms: number, onTimeout: () => void): () => void {
    return startTimerWithCleanup(this, startTimeout, ms, onTimeout);
  }

  /**
   * Waits for a read, a write or a discovery. If the connection ends meanwhile, the promise never settles, so the code
   * after `await` doesn't run.
   */
  async resolveIfStillConnected<T>(operation: Promise<T>): Promise<T> {
    const { session } = this;
    await operation.catch(() => undefined);
    const isStillConnected = session && session === this.session;
    return isStillConnected ? operation : waitForever();
  }

  /** Calls the listener with each value that the device notifies, as Base64 text. */
  monitor(listener: (value: string | Error) => void, tag?: string, notify = this.module.variant.notify): () => void {
    if (!this.id) return () => undefined;
    const { service } = this.module.variant;
    const subscription = this.module.manager.monitorCharacteristicForDevice(this.id, service, notify, listener, tag);
    return this.addCleanup(() => subscription.remove());
  }

  /** Like `monitor`, for devices that notify JSON messages. */
  monitorMessages(listener: (message: Report) => void, tag?: string): () => void {
    if (!this.id) return () => undefined;
    const subscription = this.module.monitorMessages(listener, tag);
    return this.addCleanup(() => subscription.remove());
  }

  /**
   * Sends a text. Resolves to whether the device has accepted it. Sends nothing while this screen isn't connected, even
   * if another screen is.
   */
  async write(text: string): Promise<boolean> {
    const rollBack = getRollbackOfCurrentCommand();
    const isOwnConnection = this.id === this.module.peripheralId;
    let isWritten = false;
    if (isOwnConnection) {
      isWritten = await this.module.write(text).then(
        () => true,
        () => false,
      );
    }
    if (!isWritten) rollBack?.();
    return isWritten;
  }

  /** Queries the type of a device's product. Only for links that use `BleModuleYinXiang`. */
  queryProductType(): void {
    // `BleModuleYinXiang` sends this query for each `write`, whatever the text is.
    void this.write('');
  }

  /**
   * Writes bytes, given as Base64 text. Rejects if the write fails. Never resolves while this screen isn't connected.
   */
  writeBase64(value: string): Promise<void> {
    if (!this.id) return waitForever();
    const { service, characteristic } = this.module.variant;
    return this.resolveIfStillConnected(this.module.manager.write(this.id, service, characteristic, value));
  }

  /**
   * Resolves to the device's value as hex digits, or to `undefined` after an alert if the read fails. Never resolves if
   * the connection ends.
   */
  read(): Promise<string | undefined> {
    const { session } = this;
    if (!this.id) return waitForever();
    return this.resolveIfStillConnected(this.module.read(() => this.session === session).catch(() => undefined));
  }

  /**
   * Ends the timers and subscriptions of this connection, but not the connection itself. The previous screen keeps
   * using it.
   */
  detach(): void {
    const { session } = this;
    this.session = undefined;
    if (!session) return;
    for (const cleanup of session.cleanups) {
      session.cleanups.delete(cleanup);
      cleanup();
    }
  }

  /** Ends the connection, or the attempt to connect. */
  disconnect(): void {
    const { session } = this;
    this.detach();
    if (session?.isConnected) this.disconnectDevice(session.id);
    else if (session) this.module.disconnect().catch(() => undefined);
  }

  private disconnectDevice(id: string): void {
    this.module.manager.disconnect(id).catch(() => undefined);
  }

  /** Runs when the screen closes. Ends the scan and the connection. */
  close(): void {
    this.isClosed = true;
    this.stopScan();
    this.disconnect();
  }
}
