import { hearLatePhoto } from '../../platform/camera.ts';
import { classOf, DriverCargoManifest, LogEvent, type StoredRecord, valuesOf } from '../../records/index.ts';
import { decodeValue, encodeValue } from '../../wire/index.ts';
import type { AppServices } from '../AppServices.ts';
import type { Owner } from '../owner.ts';
import { toastError } from '../shell/toasts.ts';
import { openRecord } from './recordForms.ts';

const note = 'photographed.record';

/** Notes what a form holds when the camera opens, until the form is left: the phone may end the app meanwhile. */
export function noteForCamera(
  { events, keys }: AppServices,
  owner: Owner,
  record: StoredRecord,
  view: object,
): void {
  // A load has a picture of its pick-up and one of its delivery.
  const field = 'deliveryPictureBase64' in view ? 'deliveryPictureBase64' : 'pictureBase64';
  owner.own(events.on('CameraOpens', () => keys.putNotes(note, { record: encodeValue(record), field })));
  owner.own(() => keys.remove(note));
}

/** Opens the form again that was there when the app was ended under the camera, now with the picture. */
export function bringBackForm(app: AppServices): void {
  const { cache, history, images, keys, selected } = app;
  const { field, record: text } = keys.getNotes(note);
  keys.remove(note);
  if (typeof text !== 'string' || typeof field !== 'string') return;
  hearLatePhoto(async (photo) => {
    const kept = decodeValue(text) as StoredRecord;
    const record = Object.assign(cache.find(classOf(kept), kept.id)?.copy() ?? kept, valuesOf(kept));
    try {
      if (photo !== null) Object.assign(record, { [field]: await images.keep(photo) });
    } catch (error) {
      console.error('Failed to save a late picture.', error);
      toastError('Failed to save picture!');
    }
    if (record instanceof LogEvent) openRecord(app, record, null);
    if (!(record instanceof DriverCargoManifest)) return;
    selected.put('DriverCargoManifest', record);
    history.goTo(field === 'deliveryPictureBase64' ? 'CargoDeliveryFormPage' : 'CargoPickupFormPage');
  });
}
