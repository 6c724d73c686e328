import { ScaleLogEvent, ScaleType } from '../../records/index.ts';
import { addressBox } from '../../ui/fields/AddressTextBox.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { pictureField } from '../../ui/fields/PictureField.ts';
import { numberBox, textBox } from '../../ui/fields/textBoxes.ts';
import { loadSelect } from '../../ui/forms/choices.ts';
import { formOf, picture, row } from '../../ui/forms/formOf.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { placed } from '../../ui/forms/placeBoxes.ts';
import { timeRow } from '../../ui/forms/times.ts';

const axles = ['axleOne', 'axleTwo', 'axleThree', 'axleFour', 'axleFive', 'axleSix', 'axleSeven'] as const;
/** A truck with its trailer has a steer axle and two groups; weighed one by one, there are up to seven. */
const tandemAxles = axles.slice(0, 3);

export class ScaleFormPage extends LogEventPage<ScaleLogEvent> {
  override readonly header = { title: 'Scale Record' };
  protected readonly type = ScaleLogEvent;
  protected readonly view = formOf(this.owner, 'scaleFormContent', {
    time: timeRow(this.app),
    type: row('Type', listSelect<ScaleType>({ items: ScaleType.names })),
    manifestUuid: row('Load', loadSelect(this.app.cache)),
    location: row('Location', addressBox(this.app.maps, '(cities)'), placed()),
    axleOne: row('Axle', numberBox),
    axleTwo: row('Axle', numberBox),
    axleThree: row('Axle', numberBox),
    axleFour: row('Axle', numberBox),
    axleFive: row('Axle', numberBox),
    axleSix: row('Axle', numberBox),
    axleSeven: row('Axle', numberBox),
    comments: row('Comments', textBox),
    pictureBase64: picture(pictureField(this.app.images)),
  });
  protected override readonly checked = [this.view.type, this.view.manifestUuid];

  protected override propose(): Partial<ScaleLogEvent> {
    return { type: 'Tandem' };
  }

  protected override fill(record: ScaleLogEvent): void {
    record.units ??= this.app.settings.weightUnit();
    this.view.type.onChange(() => this.#showAxles(record));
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
  }
}
