import { ScaleLogEvent, ScaleType } from '../../records/index.ts';
import { Template } from '../../ui/binder.ts';
import { addressBox } from '../../ui/fields/AddressTextBox.ts';
import { dateTimeBox } from '../../ui/fields/datePickers.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { pictureField } from '../../ui/fields/PictureField.ts';
import { numberBox, textBox } from '../../ui/fields/textBoxes.ts';
import { loadSelect } from '../../ui/forms/choices.ts';
import { formMessages } from '../../ui/forms/FormPage.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { attachPosition } from '../../ui/forms/places.ts';
import html from './ScaleFormPage.html?raw';

const template = new Template('ScaleFormPage', html);

const axles = ['axleOne', 'axleTwo', 'axleThree', 'axleFour', 'axleFive', 'axleSix', 'axleSeven'] as const;
/** A truck with its trailer has a steer axle and two groups; weighed one by one, there are up to seven. */
const tandemAxles = axles.slice(0, 3);

export class ScaleFormPage extends LogEventPage<ScaleLogEvent> {
  override readonly header = { title: 'Scale Record' };
  protected readonly type = ScaleLogEvent;
  protected readonly view = template.bind(this.owner, {
    time: dateTimeBox,
    type: listSelect<ScaleType>(),
    manifestUuid: loadSelect(this.app.cache),
    location: addressBox(this.app.maps, '(cities)'),
    axleOne: numberBox,
    axleTwo: numberBox,
    axleThree: numberBox,
    axleFour: numberBox,
    axleFive: numberBox,
    axleSix: numberBox,
    axleSeven: numberBox,
    comments: textBox,
    pictureBase64: pictureField(this.app.images),
    ...formMessages,
  });
  protected override readonly checked = [this.view.type, this.view.manifestUuid];

  protected override propose(record: ScaleLogEvent): void {
    record.type ??= 'Tandem';
  }

  protected fill(record: ScaleLogEvent): void {
    const { app, form, view } = this;
    record.units ??= app.settings.weightUnit();
    view.type.items = ScaleType.names;
    form.attach(view, 'type', 'manifestUuid', 'location', ...axles, 'comments', 'pictureBase64');
    attachPosition(form, view.location);
    view.type.onChange(() => this.#showAxles(record));
    this.#showAxles(record);
  }

  #showAxles({ type, units }: ScaleLogEvent): void {
    const { view } = this;
    const unit = units === 'KG' ? 'kg' : 'lbs';
    const group = type === 'Tandem' ? 'Tandem' : 'Axle';
    const shown = type === 'SingleAxle' ? axles : tandemAxles;
    for (const [index, name] of axles.entries()) {
      view[name].label = index === 0 ? `Steer axle ${unit}` : `${group} #${index + 1} ${unit}`;
      view[name].hidden = index >= shown.length;
    }
    this.enterOrder = [view.location, ...shown.map((name) => view[name]), view.comments];
  }
}
