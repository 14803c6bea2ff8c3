/** A screen's scan and its one Bluetooth link. Both end with the screen, and what was started for a link ends with that link. */
import type { Screen } from '../../../navigation/Screen';
import type { BlePeripheral } from '../../../platform/phoneWire';
import { runAfter, startTimeout, neverResolves, delayCommand, startWithCleanup } from '../../../platform/timers';
import type { BleModule, ServiceMap } from '../../../shell/links/BleModule';
import type { Peripheral } from '../../../shell/links/BleCentral';
import { asError } from '../../../shell/errors';
import { currentRollback } from '../../../shell/links/optimistic';
import type { Subscription } from '../../../shell/events';
import type { Report } from '../../../shell/links/report';

/** One attempt, and the link that comes of it. */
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
    /** The link has gone, and not through `disconnect`: with an error when it was lost, with none when another screen ended it. */
    private readonly onDisconnect?: (error?: Error) => void,
  ) {
    screen.addCleanup(() => this.close());
  }

  /** The linked device; nothing while there is none. */
  get id(): string | undefined {
    return this.session?.isConnected ? this.session.id : undefined;
  }

  get isConnecting(): boolean {
    return this.session?.isConnected === false;
  }

  /** Tells of every sighting until it is stopped or tells of an error. It takes the place of any other scan. */
  scan(onDevice: (device: BlePeripheral | Error) => void): void {
    if (!this.isClosed) this.scanSubscription = this.module.manager.scan(onDevice);
  }

  stopScan(): void {
    this.scanSubscription?.remove();
  }

  /**
   * Takes the place of the link before. Gives the failure, or nothing once the link is up. After `disconnect` or the end of
   * the screen it never answers, and a link that still comes up is dropped.
   */
  async connect(id: string, name?: string): Promise<Error | undefined> {
    if (this.isClosed) return neverResolves();
    if (this.session?.id !== id) this.disconnect();
    const session = this.startSession(id);
    const failure = await this.module.connect(id, name).then(() => undefined, asError);
    if (this.session !== session) {
      if (!failure && this.session?.id !== id) this.cancel(id);
      return neverResolves();
    }
    if (!failure) return void this.onConnected(session);
    this.release();
    // A failed discovery leaves the link up.
    this.cancel(id);
    return failure;
  }

  /** Makes a link that is up already this screen's own. */
  adoptConnection(id: string): void {
    if (this.isClosed) return;
    this.module.peripheralId = id;
    this.onConnected(this.startSession(id));
  }

  private startSession(id: string): Session {
    this.release();
    return (this.session = { id, isConnected: false, cleanups: new Set() });
  }

  private onConnected(session: Session): void {
    session.isConnected = true;
    const subscription = this.module.manager.onDisconnected(session.id, error => {
      this.release();
      this.onDisconnect?.(error);
    });
    this.addCleanup(() => subscription.remove());
  }

  /** Ends with the link, at once where there is none. Gives a function that ends it earlier. */
  addCleanup(cleanup: () => void): () => void {
    const cleanups = this.session?.cleanups;
    if (cleanups) cleanups.add(cleanup);
    else cleanup();
    return () => void (cleanups?.delete(cleanup) && cleanup());
  }

  /** These three as a screen's. */
  runAfter(ms: number, callback: () => void): () => void {
    return startWithCleanup(this, runAfter, ms, callback);
  }
  delayCommand(ms: number, callback: () => void): () => void {
    return startWithCleanup(this, delayCommand, ms, callback);
  }
  timeout(ms: number, onTimeout: () => void): () => void {
    return startWithCleanup(this, startTimeout, ms, onTimeout);
  }

  /** A read, a write or a discovery. Once its link has ended, the steps behind an `await` of it do not run. */
  async whileLinked<T>(operation: Promise<T>): Promise<T> {
    const { session } = this;
    await operation.catch(() => undefined);
    return session && session === this.session ? operation : neverResolves();
  }

  /** The values that a characteristic of the module's service notifies, as Base64 texts. */
  monitor(listener: (value: string | Error) => void, tag?: string, notify = this.module.variant.notify): () => void {
    if (!this.id) return () => undefined;
    const { service } = this.module.variant;
    const subscription = this.module.manager.monitorCharacteristicForDevice(this.id, service, notify, listener, tag);
    return this.addCleanup(() => subscription.remove());
  }

  /** The same for devices that notify JSON texts. */
  monitorMessages(listener: (message: Report) => void, tag?: string): () => void {
    if (!this.id) return () => undefined;
    const subscription = this.module.monitorMessages(listener, tag);
    return this.addCleanup(() => subscription.remove());
  }

  /** Tells whether the device took it. Without a link of this screen nothing goes out, also not to another's. */
  async write(text?: string): Promise<boolean> {
    const rollBack = currentRollback();
    const isWritten =
      this.id === this.module.peripheralId &&
      (await this.module.write(text).then(
        () => true,
        () => false,
      ));
    if (!isWritten) rollBack?.();
    return isWritten;
  }

  /** Bytes as they are, given as Base64 text. It fails as the write does, and never answers without this screen's link. */
  writeValue(value: string): Promise<void> {
    if (!this.id) return neverResolves();
    const { service, characteristic } = this.module.variant;
    return this.whileLinked(this.module.manager.write(this.id, service, characteristic, value));
  }

  /** The module's characteristic as hex text, or nothing after its alert. Once the link has ended neither comes. */
  read(): Promise<string | undefined> {
    const { session } = this;
    if (!this.id) return neverResolves();
    return this.whileLinked(this.module.read(() => this.session === session).catch(() => undefined));
  }

  /** Ends all that was started for the link, and leaves the link itself to the screen beneath. */
  release(): void {
    const cleanups = this.session?.cleanups ?? new Set();
    this.session = undefined;
    for (const cleanup of cleanups) if (cleanups.delete(cleanup)) cleanup();
  }

  /** Ends the link, or the attempt at it. */
  disconnect(): void {
    const { session } = this;
    this.release();
    if (session?.isConnected) this.cancel(session.id);
    else if (session) this.module.disconnect().catch(() => undefined);
  }

  private cancel(id: string): void {
    this.module.manager.cancel(id).catch(() => undefined);
  }

  close(): void {
    this.isClosed = true;
    this.stopScan();
    this.disconnect();
  }
}
