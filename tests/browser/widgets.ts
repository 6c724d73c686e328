// Defines what a row that can be swiped consists of.
import '../../src/ui/records/ListRow.ts';
import './skeleton.ts';
import 'temporal-polyfill/global';
import { plain, Template, tag } from '../../src/ui/binder.ts';
import { checkBox } from '../../src/ui/fields/CheckBox.ts';
import { dateBox, dateTimeBox, rangeBox } from '../../src/ui/fields/datePickers.ts';
import { listSelect, stateSelect } from '../../src/ui/fields/ListSelect.ts';
import { maskedBox } from '../../src/ui/fields/MaskedTextBox.ts';
import { phoneMask } from '../../src/ui/fields/mask.ts';
import { rateBox } from '../../src/ui/fields/NumberTextBox.ts';
import { signatureField } from '../../src/ui/fields/SignatureField.ts';
import { numberBox, textBox } from '../../src/ui/fields/textBoxes.ts';
import { Owner } from '../../src/ui/owner.ts';

const html = `
  <div>
    <ion-list inset>
      <ion-item data-field="time" label="Time"></ion-item>
      <ion-item data-field="hired" label="Date hired"></ion-item>
      <ion-item data-field="days" label="Date(s)"></ion-item>
      <ion-item data-field="status" label="Status"></ion-item>
      <ion-item data-field="state" label="State"></ion-item>
      <ion-item data-field="rate" label="Rate"></ion-item>
      <ion-item data-field="city" label="City"></ion-item>
      <ion-item data-field="odometer" label="Odometer"></ion-item>
      <ion-item data-field="phone" label="Phone"></ion-item>
      <ion-item data-field="atHome" label="At Home?"></ion-item>
    </ion-list>
    <ion-item-sliding>
      <ion-item data-field="load">NF-88214</ion-item>
      <ion-item-options><ion-item-option data-field="delete">Delete</ion-item-option></ion-item-options>
    </ion-item-sliding>
    <div data-field="signature"></div>
  </div>`;

const day = (text: string) => Temporal.PlainDate.from(text);
const time = (text: string) => Temporal.PlainDateTime.from(text);

/** Every kind of row, on the page that the app has around its pages. */
export function showWidgets() {
  document.body.innerHTML = '<ion-app><ion-content id="main-content-pane"></ion-content></ion-app>';
  const owner = new Owner();
  const view = new Template('Widgets', html).bind(owner, {
    time: dateTimeBox,
    hired: dateBox,
    days: rangeBox,
    status: listSelect<string>({ none: 'None' }),
    state: stateSelect,
    rate: rateBox,
    city: textBox,
    odometer: numberBox,
    phone: maskedBox(phoneMask),
    atHome: checkBox,
    load: plain,
    delete: tag('ion-item-option'),
    signature: signatureField,
  });
  document.querySelector('ion-content')?.append(view.element);

  view.time.value = time('2026-10-13T16:15');
  view.time.min = time('2026-10-13T00:00');
  view.time.max = time('2026-10-14T23:59');
  view.hired.value = day('2026-10-13');
  view.days.value = { start: day('2026-10-12'), end: day('2026-10-13') };
  view.days.max = day('2026-10-14');
  view.status.items = ['OffDuty', 'SleeperBerth', 'OnDutyNotDriving'];
  view.status.value = 'OffDuty';
  view.state.value = 'QE';
  view.rate.value = 1.25;

  const { element, load, delete: deleteButton, signature, ...fields } = view;
  const changes: string[] = [];
  for (const field of Object.values(fields)) field.onChange(() => changes.push(field.name));
  deleteButton.addEventListener('click', () => changes.push('deleted'));
  return { owner, fields, signature, changes };
}

type Shown = ReturnType<typeof showWidgets>;
declare global {
  // What a test has shown, for its later steps.
  var shown: Shown;
}
