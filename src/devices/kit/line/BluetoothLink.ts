/** A screen's scan and its one Bluetooth link. Both end with the screen, and what was started for a link ends with that link. */
import type { Screen } from '../../../navigation/Screen';
import type { BlePeripheral } from '../../../platform/phoneWire';
import { later, limit, never, orderPause, owned } from '../../../platform/waiting';
import type { BleModule, ServiceMap } from '../../../shell/links/ble';
import type { Peripheral } from '../../../shell/links/bleCentral';
import { asError } from '../../../shell/errors';
import { ifThisIsLost } from '../../../shell/links/early';
import type { Subscription } from '../../../shell/events';
import type { Report } from '../../../shell/links/report';

/** One attempt, and the link that comes of it. */
interface Session {
  id: string;
  up: boolean;
  ends: Set<() => void>;
}

export class BluetoothLink {
  private session: Session | undefined;
  private scanning: Subscription | undefined;
  private closed = false;

  constructor(
    screen: Screen,
    readonly module: BleModule<Peripheral | ServiceMap>,
    /** The link has gone, and not through `disconnect`: with an error when it was lost, with none when another screen ended it. */
    private readonly lost?: (error?: Error) => void,
  ) {
    screen.own(() => this.close());
  }

  /** The linked device; nothing while there is none. */
  get id(): string | undefined {
    return this.session?.up ? this.session.id : undefined;
  }

  get isConnecting(): boolean {
    return this.session?.up === false;
  }

  /** Tells of every sighting until it is stopped or tells of an error. It takes the place of any other scan. */
  scan(seen: (device: BlePeripheral | Error) => void): void {
    if (!this.closed) this.scanning = this.module.manager.scan(seen);
  }

  stopScan(): void {
    this.scanning?.remove();
  }

  /**
   * Takes the place of the link before. Gives the failure, or nothing once the link is up. After `disconnect` or the end of
   * the screen it never answers, and a link that still comes up is dropped.
   */
  async connect(id: string, name?: string): Promise<Error | undefined> {
    if (this.closed) return never();
    if (this.session?.id !== id) this.disconnect();
    const session = this.begin(id);
    const failure = await this.module.connect(id, name).then(() => undefined, asError);
    if (this.session !== session) {
      if (!failure && this.session?.id !== id) this.cancel(id);
      return never();
    }
    if (!failure) return void this.watch(session);
    this.letGo();
    // A failed discovery leaves the link up.
    this.cancel(id);
    return failure;
  }

  /** Makes a link that is up already this screen's own. */
  takeOver(id: string): void {
    if (this.closed) return;
    this.module.peripheralId = id;
    this.watch(this.begin(id));
  }

  private begin(id: string): Session {
    this.letGo();
    return (this.session = { id, up: false, ends: new Set() });
  }

  private watch(session: Session): void {
    session.up = true;
    const watching = this.module.manager.onDisconnected(session.id, error => {
      this.letGo();
      this.lost?.(error);
    });
    this.own(() => watching.remove());
  }

  /** Ends with the link, at once where there is none. Gives a function that ends it earlier. */
  own(end: () => void): () => void {
    const ends = this.session?.ends;
    if (ends) ends.add(end);
    else end();
    return () => void (ends?.delete(end) && end());
  }

  /** These three as a screen's. */
  later(ms: number, act: () => void): () => void {
    return owned(this, later, ms, act);
  }
  orderPause(ms: number, act: () => void): () => void {
    return owned(this, orderPause, ms, act);
  }
  limit(ms: number, giveUp: () => void): () => void {
    return owned(this, limit, ms, giveUp);
  }

  /** A read, a write or a discovery. Once its link has ended, the steps behind an `await` of it do not run. */
  async whileLinked<T>(operation: Promise<T>): Promise<T> {
    const { session } = this;
    await operation.catch(() => undefined);
    return session && session === this.session ? operation : never();
  }

  /** The values that a characteristic of the module's service notifies, as Base64 texts. */
  monitor(listener: (value: string | Error) => void, tag?: string, notify = this.module.variant.notify): () => void {
    if (!this.id) return () => undefined;
    const { service } = this.module.variant;
    const hearing = this.module.manager.monitorCharacteristicForDevice(this.id, service, notify, listener, tag);
    return this.own(() => hearing.remove());
  }

  /** The same for devices that notify JSON texts. */
  monitorMessages(listener: (message: Report) => void, tag?: string): () => void {
    if (!this.id) return () => undefined;
    const hearing = this.module.monitorMessages(listener, tag);
    return this.own(() => hearing.remove());
  }

  /** Tells whether the device took it. Without a link of this screen nothing goes out, also not to another's. */
  async write(text?: string): Promise<boolean> {
    const takeBack = ifThisIsLost();
    const isTaken =
      this.id === this.module.peripheralId &&
      (await this.module.write(text).then(
        () => true,
        () => false,
      ));
    if (!isTaken) takeBack?.();
    return isTaken;
  }

  /** Bytes as they are, given as Base64 text. It fails as the write does, and never answers without this screen's link. */
  writeValue(value: string): Promise<void> {
    if (!this.id) return never();
    const { service, characteristic } = this.module.variant;
    return this.whileLinked(this.module.manager.write(this.id, service, characteristic, value));
  }

  /** The module's characteristic as hex text, or nothing after its alert. Once the link has ended neither comes. */
  read(): Promise<string | undefined> {
    const { session } = this;
    if (!this.id) return never();
    return this.whileLinked(this.module.read(() => this.session === session).catch(() => undefined));
  }

  /** Ends all that was started for the link, and leaves the link itself to the screen beneath. */
  letGo(): void {
    const ends = this.session?.ends ?? new Set();
    this.session = undefined;
    for (const end of ends) if (ends.delete(end)) end();
  }

  /** Ends the link, or the attempt at it. */
  disconnect(): void {
    const { session } = this;
    this.letGo();
    if (session?.up) this.cancel(session.id);
    else if (session) this.module.disconnect().catch(() => undefined);
  }

  private cancel(id: string): void {
    this.module.manager.cancel(id).catch(() => undefined);
  }

  close(): void {
    this.closed = true;
    this.stopScan();
    this.disconnect();
  }
}
