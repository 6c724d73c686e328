import { VehicleInspectionLogEvent } from '../../records/index.ts';
import { Template } from '../../ui/binder.ts';
import { signatureField } from '../../ui/fields/SignatureField.ts';
import { SignaturePage } from '../../ui/forms/SignaturePage.ts';
import html from './DVIRSignatureEdit.html?raw';

const template = new Template('DVIRSignatureEdit', html);

const signatures = {
  DriverSignature: 'driverSignature',
  MechanicSignature: 'mechanicSignature',
  DriverApprovalSignature: 'driverApprovalSignature',
} as const;

/** Where the driver or a mechanic signs the inspection under edit. It is stored with the inspection. */
export class DVIRSignatureEdit extends SignaturePage {
  override readonly header = { title: 'Vehicle Inspection' };
  protected readonly view = template.bind(this.owner, { canvasPanel: signatureField });

  protected sign(image: string): boolean {
    const { clock, dates, selectedLogEvents } = this.app;
    const inspection = selectedLogEvents.get(VehicleInspectionLogEvent);
    const { signatureType } = selectedLogEvents;
    if (inspection === null || signatureType === null) return false;
    const name = signatures[signatureType];
    inspection[name] = image;
    inspection[`${name}Time`] = clock.now();
    inspection[`${name}Timezone`] = dates.getDeviceTimeZone();
    return true;
  }
}
