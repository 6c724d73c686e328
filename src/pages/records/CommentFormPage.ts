import { CommentLogEvent, CommentType } from '../../records/index.ts';
import { Template } from '../../ui/binder.ts';
import { addressBox } from '../../ui/fields/AddressTextBox.ts';
import { dateTimeBox } from '../../ui/fields/datePickers.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { pictureField } from '../../ui/fields/PictureField.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { formMessages } from '../../ui/forms/FormPage.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { attachPosition } from '../../ui/forms/places.ts';
import html from './CommentFormPage.html?raw';

const template = new Template('CommentFormPage', html);

export class CommentFormPage extends LogEventPage<CommentLogEvent> {
  override readonly header = { title: 'Document Record' };
  protected readonly type = CommentLogEvent;
  protected readonly view = template.bind(this.owner, {
    time: dateTimeBox,
    type: listSelect<CommentType>(),
    location: addressBox(this.app.maps, '(cities)'),
    comments: textBox,
    pictureBase64: pictureField(this.app.images),
    ...formMessages,
  });

  protected override propose(record: CommentLogEvent): void {
    record.type ??= 'Other';
  }

  protected fill(): void {
    const { form, view } = this;
    view.type.items = CommentType.names;
    form.attach(view, 'type', 'location', 'comments', 'pictureBase64');
    attachPosition(form, view.location);
    this.enterOrder = [view.location, view.comments];
  }
}
