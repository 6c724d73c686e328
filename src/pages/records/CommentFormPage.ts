import { CommentLogEvent, CommentType } from '../../records/index.ts';
import { addressBox } from '../../ui/fields/AddressTextBox.ts';
import { listSelect } from '../../ui/fields/ListSelect.ts';
import { pictureField } from '../../ui/fields/PictureField.ts';
import { textBox } from '../../ui/fields/textBoxes.ts';
import { formOf, picture, row } from '../../ui/forms/formOf.ts';
import { LogEventPage } from '../../ui/forms/LogEventPage.ts';
import { placed } from '../../ui/forms/placeBoxes.ts';
import { timeRow } from '../../ui/forms/times.ts';

export class CommentFormPage extends LogEventPage<CommentLogEvent> {
  override readonly header = { title: 'Document Record' };
  protected readonly type = CommentLogEvent;
  protected readonly view = formOf(this.owner, 'commentFormContent', {
    time: timeRow(this.app),
    type: row('Type', listSelect<CommentType>({ items: CommentType.names })),
    location: row('Location', addressBox(this.app.maps, '(cities)'), placed()),
    comments: row('Comment', textBox),
    pictureBase64: picture(pictureField(this.app.images)),
  });

  protected override propose(): Partial<CommentLogEvent> {
    return { type: 'Other' };
  }
}
