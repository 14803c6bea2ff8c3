/**
 * The two dialogs that edit the master's list of slaves. The first adds a slave. The second changes a slave's address,
 * removes the slave, or makes it the home slave: the one whose values the master shows on its own display and in the
 * device list.
 */
import { observableState } from '../../../navigation/Screen';
import { joinTexts, t } from '../../../shell/i18n';
import { normalizeNumberText } from '../../../widgets/entry/normalizeNumberText';

/** What the dialogs need from the screen. */
export interface SlaveBus {
  hasAddress(address: number): boolean;
  send(method: string, param: number[]): void;
  showError(text: string): void;
}

const isValidAddress = (address: number): boolean => address >= 1 && address <= 247;

/**
 * Parses an address. Returns `undefined` and shows the reason if the text isn't a valid one. Ignores letters after the
 * number, so "12abc" becomes 12, but doesn't accept decimals: 3.7 must not become 3.
 */
function parseAddress(text: string, bus: SlaveBus): number | undefined {
  const typedText = normalizeNumberText(text.trim());
  const hasDecimals = /^\d*\.\d*[1-9]/.test(typedText);
  const digitsAtStart = /^\d+/.exec(typedText)?.[0];
  const address = Number(digitsAtStart);
  if (!hasDecimals && isValidAddress(address)) return address;
  bus.showError(t(hasDecimals ? '必须为整数' : 'INDEXWENDU011247之间'));
  return undefined;
}

export class AddDevicePanel {
  readonly state = observableState({ visible: false, address: '' });

  constructor(private readonly bus: SlaveBus) {}

  openPanel(): void {
    this.state.address = '';
    this.state.visible = true;
  }

  closePanel(): void {
    this.state.visible = false;
  }

  confirm(): void {
    const address = parseAddress(this.state.address, this.bus);
    if (address === undefined) return;
    this.closePanel();
    if (this.bus.hasAddress(address)) this.bus.showError(t('从机地址已存在请输入其他地址'));
    else this.bus.send('listadd', [address]);
  }
}

export type Mode = 'select' | 'edit' | 'delete_confirm';

export class DeviceActionPanel {
  /** The dialog is closed while `mode` is `undefined`. `address` is the text in the input. */
  readonly state = observableState({ mode: undefined as Mode | undefined, currentAddress: 0, address: '' });

  constructor(private readonly bus: SlaveBus) {}

  openPanel(id: number): void {
    this.state.currentAddress = id;
    this.switchMode('select');
  }

  closePanel(): void {
    this.state.mode = undefined;
  }

  switchMode(mode: Mode): void {
    this.state.address = String(this.state.currentAddress || '');
    this.state.mode = mode;
  }

  onConfirmEdit(): void {
    const address = parseAddress(this.state.address, this.bus);
    if (address === undefined) return;
    this.closePanel();
    if (this.bus.hasAddress(address)) this.bus.showError(t('从机地址已存在请输入其他地址'));
    else this.bus.send('listmodify', [this.state.currentAddress, address]);
  }

  onHomeData(): void {
    const { currentAddress } = this.state;
    this.closePanel();
    if (isValidAddress(currentAddress)) this.bus.send('listhome', [currentAddress]);
  }

  get deleteQuestion(): string {
    const { currentAddress } = this.state;
    return currentAddress
      ? joinTexts(t('确定要删除地址为'), ` ${currentAddress} `, t('的'), ' ', t('从机'), t('吗'), '？')
      : joinTexts(t('确定要删除'), ' ', t('从机'), ' ', t('吗'), '？');
  }

  onConfirmDelete(): void {
    this.closePanel();
    this.bus.send('listdel', [this.state.currentAddress]);
  }
}
