import { countText } from '../../records/index.ts';
import type { AppServices } from '../../ui/AppServices.ts';
import { Template, tag } from '../../ui/binder.ts';
import { savingMessage } from '../../ui/fields/LoadingMessage.ts';
import { Page } from '../../ui/Page.ts';
import { rowList } from '../../ui/records/ListRow.ts';
import { attempt, toastSuccess } from '../../ui/shell/toasts.ts';
import html from './ZR48DevicesPage.html?raw';

const template = new Template('ZR48DevicesPage', html);

const noDevices = 'No devices found!';

/** Where the driver picks the device at the engine. */
export class ZR48DevicesPage extends Page {
  override readonly header = { title: 'Select Device', done: null };
  protected readonly view = template.bind(this.owner, {
    status: savingMessage,
    scanButton: tag('ion-button', () => this.#toggleScan()),
    devices: rowList,
  });
  readonly #refreshListSoon = this.owner.debounce(150, () => {
    this.view.devices.rows = this.app.eld.devices.map(({ id, name }) => ({
      title: name,
      description: id,
      open: () => this.#connect(id),
    }));
  });

  constructor(app: AppServices) {
    super(app);
    this.view.status.show(noDevices);
    this.hear('ELDScanStarted', () => this.#showScan(true));
    this.hear('ELDScanCompleted', () => this.#showScan(false));
    this.hear('ELDConnecting', ({ deviceId }) => this.view.status.show(`Connecting to ${deviceId}!`, true));
    this.hear('ELDConnected', () => {
      this.view.status.show('Connected!');
      toastSuccess('ELD Connected!');
      app.history.back();
    });
  }

  override shown(): void {
    this.#startScan();
  }

  #toggleScan(): void {
    const { eld } = this.app;
    if (!eld.isScanning) {
      this.#startScan();
      return;
    }
    attempt('Failed to stop BLE scanning process.', 'Failed to stop BLE scan.', () => eld.stopScan());
    this.#showScan(eld.isScanning);
  }

  #startScan(): void {
    attempt('Failed to start BLE scanning process.', 'Failed to scan for ELD devices', () =>
      this.app.eld.startScan(),
    );
  }

  #showScan(isScanning: boolean): void {
    const { scanButton, status } = this.view;
    scanButton.textContent = isScanning ? 'Stop' : 'Scan';
    scanButton.fill = isScanning ? 'outline' : 'solid';
    if (isScanning) status.show('Scanning, Please Wait!', true);
    else status.show(countText(this.app.eld.devices.length, noDevices, '1 device found!', 'devices found!'));
    this.#refreshListSoon();
  }

  async #connect(deviceId: string): Promise<void> {
    try {
      await this.app.eld.connect(deviceId);
    } catch (error) {
      console.error('Failed to connect device.', error);
      this.view.status.show('Connection failed');
    }
  }
}
